import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { strFromU8, unzipSync } from 'fflate';
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { pageHandler, type Platform, type RecordChanges } from '../dev/page-server.ts';
import { useBrowser } from './browser.ts';
import { phoneScreen } from './visit.ts';

/** Set by the app on the window. */
declare const kivo: (typeof import('../www/app/core/kivo.ts'))['kivo'];
declare const LOG: (typeof import('../www/app/globals.ts'))['globals']['LOG'];
declare const COMMS: (typeof import('../www/app/server/http/index.ts'))['COMMS'];
declare const DATASTORE: (typeof import('../www/app/store/datastore.ts'))['DATASTORE'];
declare const IMAGE_CACHE: (typeof import('../www/app/store/image-cache.ts'))['IMAGE_CACHE'];
declare const ANDROID_PLUGIN: (typeof import('../www/app/device/plugin/index.ts'))['AndroidPlugin'];

const browser = useBrowser();
let close: () => unknown = () => {};
afterEach(() => close());

/** Serves the page, and accepts its uploads to the service server. */
async function serve(platform: Platform, changes?: RecordChanges) {
  const uploads: { request: IncomingMessage; body: Buffer }[] = [];
  const page = pageHandler(platform, changes);
  const server = createServer(async (request, response) => {
    if (request.method !== 'POST') return page(request, response);
    uploads.push({ request, body: await buffer(request) });
    response.end('thanks');
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  close = () => {
    server.closeAllConnections();
    server.close();
  };
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`, uploads };
}

const started = (page: Page) => page.getByRole('button', { name: 'Accept' }).waitFor();

test('diagnostics arrive as a form with a zip that tells the start', async () => {
  // A debug page that was loaded over http also asks its server over http.
  const { url, uploads } = await serve('browser', () => ({ debug: true }));
  const page = await browser.newPage();
  await page.goto(url);
  await started(page);
  const progress = await page.evaluate(async () => {
    const parts: number[] = [];
    COMMS.setServer(location.host, 'anna', 'pw');
    await LOG.sendDiagnostics('No sound', 'Grüße\r\n--', undefined, [], (part) => parts.push(part));
    return parts;
  });
  expect(progress.at(-1)).toBe(1);

  const [{ request, body }] = uploads as [(typeof uploads)[0]];
  expect([request.url, request.headers.authorization]).toEqual([
    '/kvt/feedback/error.py',
    `Basic ${btoa('anna:pw')}`,
  ]);
  const headers = { 'Content-Type': request.headers['content-type']! };
  const form = await new Response(new Uint8Array(body), { headers }).formData();
  const { 'files[]': archive, ...fields } = Object.fromEntries(form) as Record<string, string | File>;
  expect(Object.entries(fields)).toEqual([
    ['error_briefdescription', 'No sound'],
    ['error_userdescription', 'Grüße\r\n--'],
    ['application_productname', 'Dravix (dravix)'],
    ['application_productversion', expect.stringMatching(/^\d+(\.\d+){3}$/)],
    ['application_build', expect.stringMatching(/^\d+$/)],
  ]);
  expect(archive).toMatchObject({ name: 'zamDebug.zip', type: 'application/zip' });
  const files = unzipSync(new Uint8Array(await (archive as File).arrayBuffer()));
  const log = Object.values(files)
    .map((file) => strFromU8(file))
    .join('\n');
  expect(log).toContain('App: onStart called');
  expect(log).toContain('Short Description : No sound');
});

/**
 * A phone on which a push has started the app: its shell and its native part. The user answers the latest
 * question first.
 */
function phone() {
  const calls: unknown[][] = [];
  const later = (answer: () => void) => setTimeout(answer, 5);
  const object = (operations: Record<string, (...values: never[]) => unknown>) =>
    new Proxy(operations, {
      get:
        (given, name: string) =>
        (...values: never[]) => {
          calls.push([name, ...values]);
          return given[name]?.(...values);
        },
    });
  const questions: (() => void)[] = [];
  const anna = {
    id: 17,
    displayName: 'Anna Berg',
    phoneNumbers: [{ type: 2, value: '+4917' }],
    imageDataUrl: 'data:image/png;base64,QUJD',
  };
  Object.assign(window, {
    calls,
    Quendar: object({
      onModelLoaded: () =>
        later(() =>
          (window as unknown as { onStdLoad(...given: unknown[]): void }).onStdLoad('', ['en'], '', '', ''),
        ),
      getPlatformData: () => later(() => kivo.platformDataCallback({ LL: 'en', UI: 'device-1', OJ: 14 })),
      getText: () => later(() => kivo.getTextCallback('')),
      setText: () => later(() => kivo.setTextCallback(true)),
      getNetworkStatus: () => later(() => kivo.cbNetworkStatus(2, 'wifi')),
    }),
    QdSendFiles: object({ send: () => later(() => kivo.sendFiles.callback(true)) }),
    zamPlugin: object({
      isLaunchedForCallPushEvent: () => true,
      hasPermissions: () => false,
      requestUserPermissions(names: string[], code: number) {
        const granted = names.map((name) => !name.endsWith('CAMERA'));
        questions.push(() => kivo.permissionsCallback(code, granted));
        later(() => questions.pop()!());
      },
      readContacts: () => later(() => kivo.readContacts([anna])),
      makeLogArchive: () => '{"fileName":"/data/log.zip"}',
    }),
  });
}
declare const calls: [string, ...unknown[]][];

test('the native part of a phone reads the address book, refuses the camera and sends the logs', async () => {
  const { url } = await serve('android');
  const page = await browser.newPage(phoneScreen);
  await page.addInitScript(phone);
  await page.goto(url);
  await started(page);
  const kind = '[UTILS.IS_DESKTOP_CLIENT, UTILS.isIpad(), UTILS.detectNotchedIOSDevice()]';
  expect(await page.evaluate(kind)).toEqual([false, false, false]);

  const [scan, book, picture] = await page.evaluate(async () => {
    await DATASTORE.onStart(false);
    const [scanned, contacts] = await Promise.allSettled([
      ANDROID_PLUGIN.scanBarcode(),
      ANDROID_PLUGIN.getDeviceContacts(),
    ]);
    return [scanned.status, contacts, await IMAGE_CACHE.getCachedImage('deviceContactImage17')];
  });
  await page.getByText('We need access to your camera').waitFor();
  const phones = { phone: [{ name: 'Mobile', number: '+4917', dialType: 'Phone' }] };
  expect([scan, picture]).toEqual(['rejected', 'data:image/jpeg;base64,QUJD']);
  expect(book).toMatchObject({ value: [{ id: 'Personal_17', firstName: 'Anna', lastName: 'Berg', phones }] });

  const upload = await page.evaluate(async () => {
    COMMS.setServer('uc.test', 'anna', 'pw');
    const before = calls.length;
    await LOG.sendDiagnostics('No sound', '');
    return calls.slice(before).filter(([name]) => name !== 'log');
  });
  const text = (name: string, value: unknown) => [
    'addText',
    `Content-Disposition: form-data; name="${name}"`,
    value,
  ];
  expect(upload).toEqual([
    ['makeLogArchive'],
    ['start', 'https://uc.test/kvt/feedback/error.py'],
    [
      'addFile',
      'Content-Disposition: form-data; name="files[]"; filename="zamDebug.zip"\r\nContent-Type: application/zip',
      '/data/log.zip',
    ],
    text('error_briefdescription', 'No sound'),
    text('application_productname', 'Dravix (dravix)'),
    text('application_productversion', expect.any(String)),
    text('application_build', expect.any(String)),
    ['setHeader', 'Authorization', `Basic ${btoa('anna:pw')}`],
    ['send'],
    ['removeCrashLogs'],
  ]);
});

test('a phone that a call has woken locks its screen again when the call is gone', async () => {
  const { url } = await serve('android');
  const page = await browser.newPage(phoneScreen);
  await page.addInitScript(phone);
  await page.clock.install();
  await page.goto(url);
  const names = ['resetLaunchForCallPush', 'overrideLockScreen'];
  // The softphone gets 25 seconds to start.
  const wakeUp = async () => {
    await page.clock.runFor(5000);
    return page.evaluate((wanted) => calls.filter(([name]) => wanted.includes(name)), names);
  };
  await expect
    .poll(wakeUp, { timeout: 60_000 })
    .toEqual([['resetLaunchForCallPush'], ['overrideLockScreen', false]]);
});
