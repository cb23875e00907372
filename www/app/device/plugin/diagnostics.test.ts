import { beforeAll, expect, test } from 'vitest';
import { server } from '../../server/http/server.ts';
import { bridge } from '../../core/bridge/index.ts';
import { kivo } from '../../core/kivo.ts';
import { namespace } from '../../core/namespace.ts';
import { diagnostics } from './diagnostics.ts';
import { nativePart } from './native.fixture.ts';

/** What the shell's sender was told, the form's parts left out. */
const sender: string[] = [];
const note = (name: string) => () => sender.push(name);

beforeAll(() => {
  Object.assign(kivo, namespace, bridge);
  const quiet = { addText: () => {}, addFile: () => {}, setHeader: () => {} };
  const QdSendFiles = { ...quiet, start: note('start'), send: note('send'), cancel: note('cancel') };
  Object.assign(globalThis, { QdSendFiles });
});

const outcome = (upload: Promise<void>) =>
  upload.then(
    () => 'sent',
    (error: Error) => error.message,
  );

test('nothing is sent before there is a server, or without an archive', async () => {
  nativePart({ makeLogArchive: () => '{"fileName":"log.zip"}' });
  expect(await outcome(diagnostics.sendDiagnostics('a', ''))).toMatch('none yet');
  server.host = 'uc.test';
  for (const answer of ['{"error":"no room"}', '{}', '{"fileN']) {
    nativePart({ makeLogArchive: () => answer });
    expect(await outcome(diagnostics.sendDiagnostics('a', ''))).toMatch('no log archive');
  }
  expect(sender).toEqual([]);
});

test('an archive is not made anew while the last is on its way', async () => {
  const calls = nativePart({ makeLogArchive: () => '{"fileName":"log.zip"}' });
  const names = () => calls.map(([name]) => name).join();
  const [first, second] = [diagnostics.sendDiagnostics('a', ''), diagnostics.sendDiagnostics('b', '')];
  await expect.poll(() => sender.join()).toBe('start,send');
  expect(names()).toBe('makeLogArchive');
  diagnostics.cancelSendDiagnostics();
  kivo.sendFiles.callback(false);
  expect(await outcome(first)).toMatch('not sent');

  await expect.poll(() => sender.join()).toBe('start,send,cancel,start,send');
  kivo.sendFiles.callback(true);
  expect(await outcome(second)).toBe('sent');
  expect(names()).toBe('makeLogArchive,makeLogArchive,removeCrashLogs');
});
