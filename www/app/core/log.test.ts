import { facts } from './facts.ts';
import { sendDiagnostics } from '../device/diagnostics.ts';
import { createHash } from 'node:crypto';
import { afterEach, expect, test, vi } from 'vitest';
import { replaceSettings } from './settings/tree.ts';
import { USER } from '../server/user/index.ts';
import { setUnpublished } from './text/unpublished-numbers.ts';
import { build } from './build.ts';
import { LOG } from './log.ts';
import { platformWith } from './platform.fixture.ts';
import { slots } from './slots.ts';

const lines: string[] = [];
slots.PLATFORM_PLUGIN = platformWith({
  log: (level, tag, text) => lines.push(`${level} ${tag}: ${text}`),
});

afterEach(() => {
  lines.length = 0;
  replaceSettings({});
  logInAs(undefined);
  setUnpublished('4711', false);
  vi.unstubAllGlobals();
});

function logInAs(login?: string): void {
  USER.contact = login ? { login } : undefined;
  USER.updateUserLogin();
  lines.length = 0;
}

test.each([
  [0, 'E'],
  [16, 'E'],
  [28, 'IWE'],
  [30, 'VIWE'],
  [undefined, 'DVIWE'],
])('the mask %s lets %s through', (logLevel, written) => {
  replaceSettings({ logLevel });
  for (const level of ['d', 'v', 'i', 'w', 'e'] as const) LOG[level]('tag', 'text');
  expect(lines).toEqual([...written].map((letter) => `${'DVIWE'.indexOf(letter)} tag: text`));
  const make = vi.fn(() => 'text');
  LOG.d('tag', make);
  expect(make).toHaveBeenCalledTimes(written.includes('D') ? 1 : 0);
});

test("a secret's hash depends on the user", () => {
  const md5 = (text: string) => `Hash: ${createHash('md5').update(text).digest('hex')}`;
  const prefix = build.settings.logHashPrefix;
  expect(LOG.getPwLogHash('tür')).toBe(md5(`${prefix}tür`));
  facts.userLogin = USER.getUserLogin;
  logInAs('ann@example.com');
  expect(LOG.getPwLogHash('tür')).toBe(md5(`${prefix}ann@example.comtür`));
});

test('a line shows no secret, even when its writer forgot', () => {
  const record = { name: 'Ann', accounts: { sip_password: { value: 'geheim', access: 15 } } };
  LOG.i('tag', `${JSON.stringify(record)} from https://host/?token=geheim`);
  expect(lines[0]).toContain('"name":"Ann"');
  expect(lines[0]).not.toContain('geheim');
  expect(lines[0]).toContain(LOG.getPwLogHash('geheim'));
});

test.each([
  ['general.time_format', '24h', '24h'],
  ['general.use_softphone', false, 'false'],
  ['accounts.name_of_account.quorrel.sip_password', 'geheim', LOG.getPwLogHash('geheim')],
  ['to.place', { left: 1, password: 'geheim' }, `{"left":1,"password":"${LOG.getPwLogHash('geheim')}"}`],
])('the setting %s logs %j as %s', (path, value, text) => {
  expect(LOG.settingText(path, value)).toBe(text);
});

test('records are logged without secrets and unpublished numbers', () => {
  setUnpublished('4711', true);
  const contact = { pin: '4711', phones: [{ number: '4711' }, { number: '12' }] };
  const pin = LOG.getPwLogHash('4711');
  const hidden = { pin, phones: [{ number: '****' }, { number: '12' }] };
  expect(JSON.parse(LOG.stringifyRedactedAndObfuscated(contact))).toEqual(hidden);
  expect(LOG.stringifyObfuscated(['4711', '12', { a: '4711' }])).toEqual(['"****"', '"12"', '{"a":"****"}']);
});

test('a record that holds itself is written once', () => {
  const call = { id: 1, parts: [{}] };
  call.parts[0] = { call };
  expect(LOG.stringifyEscaped(call)).toBe('{"id":1,"parts":[{}]}');
});

test('diagnostics go to the platform, with the versions in the log; without its help they fail', async () => {
  await expect(sendDiagnostics('brief', 'long')).rejects.toThrow();
  const progress: number[] = [];
  const sent: unknown[] = [];
  const log = slots.PLATFORM_PLUGIN;
  slots.PLATFORM_PLUGIN = platformWith({
    ...log,
    async sendDiagnostics(brief, description, helperLogs, files, onProgress) {
      sent.push(brief, description, helperLogs, files);
      onProgress?.(0.5);
    },
  });
  lines.length = 0;
  await sendDiagnostics('brief', 'long', 'helper', ['a.txt$QQ=='], (part) => progress.push(part));
  slots.PLATFORM_PLUGIN = log;
  expect([sent, progress]).toEqual([['brief', 'long', 'helper', ['a.txt$QQ==']], [0.5]]);
  expect(lines[0]).toBe('2 settings: Send Diagnostics: Short Description : brief Long description : long');
  expect(lines[1]).toMatch(
    `2 Dravix: BuildNumber: ${build.appVersion} ${build.appVersionBuildTC}, PSP: unknown, OS: BROWSER, Server: 0.0, Time: `,
  );
});

test('an error is traced back to its source, in debug builds', async () => {
  const error = new Error('lost');
  // The second line's third piece begins at column 11 and belongs to line 8 of the second source.
  const map = { sources: ['a.ts', 'b.ts'], mappings: 'AAAA;AACA,KCMA,KAAC' };
  error.stack = 'Error: lost\n    at save (http://app/app.js?cacheoverride=1:2:12)\n    at <anonymous>:1:1';
  vi.stubGlobal('fetch', (url: string) => Promise.resolve(Response.json(url.endsWith('app.js.map') && map)));
  const shown = vi.spyOn(console, 'error').mockImplementation(() => {});
  LOG.trace(error);
  Object.assign(build, { debug: true, browser: false });
  LOG.trace(error);
  await expect.poll(() => lines).toEqual(['4 Log: trace() Error: lost\nat save (b.ts:8)']);
  Object.assign(build, { debug: false, browser: true });
  shown.mockRestore();
});
