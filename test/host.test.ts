import { readFile } from 'node:fs/promises';
import { unzipSync, strFromU8 } from 'fflate';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { useBrowser } from './browser.ts';
import { startHostServer } from './host-server.ts';

/** What `test/host-page.ts` and the host put on the window. */
declare const kivo: (typeof import('../www/app/core/kivo.ts'))['kivo'];
declare const zamPlugin: (typeof import('../www/host/native-plugin.ts'))['nativePlugin'];
declare const heard: unknown[][];

const browser = useBrowser(['--autoplay-policy=document-user-activation-required']);
let server: Awaited<ReturnType<typeof startHostServer>>;

beforeAll(async () => {
  server = await startHostServer();
});
afterAll(() => server.close());

/** The page's next start, as the host tells it. */
async function started(page: Page): Promise<unknown[]> {
  await page.waitForFunction(() => heard.some(([name]) => name === 'onStdLoad'));
  return page.evaluate(() => heard.find(([name]) => name === 'onStdLoad')!.slice(1));
}

async function open(query = ''): Promise<Page> {
  const page = await browser.newPage();
  await page.goto(server.url + query);
  await started(page);
  return page;
}

const loadText = (page: Page, name: string) =>
  page.evaluate(
    (file) => new Promise<string | undefined>((resolve) => kivo.loadTextFile(file, resolve)),
    name,
  );

test('a restart tells its reason once and loses neither text nor log', async () => {
  const page = await open();
  expect(await started(page)).toEqual(['', ['en'], '', '', '']);
  const next = page.waitForEvent('load');
  await page.evaluate(() => {
    zamPlugin.log(4, 'App', 'refused: ß');
    kivo.saveTextFile('settings.txt', 'x'.repeat(2_000_000));
    // The bridge sends this one when the first is done.
    kivo.saveTextFile('settings.txt', 'newest');
    kivo.nativeFunc('loadapp:authFailed');
  });
  await next;
  expect(await started(page)).toEqual(['authFailed', ['en'], '', '', '']);
  expect(await loadText(page, 'settings.txt')).toBe('newest');

  await page.evaluate(() => {
    const { fileName } = JSON.parse(zamPlugin.makeLogArchive());
    kivo.sendFiles.start('upload');
    kivo.sendFiles.addFile('Content-Disposition: form-data; name="files[]"', fileName);
    return new Promise((resolve) => kivo.sendFiles.send(resolve));
  });
  const { body } = server.uploads.pop()!;
  const archive = body.subarray(body.indexOf('\r\n\r\n') + 4, body.lastIndexOf('\r\n--'));
  expect(strFromU8(unzipSync(archive)['dravix.log']!)).toMatch(/^\d{4}-\S+Z E\/App: refused: ß\n$/);

  await page.reload();
  expect(await started(page)).toEqual(['', ['en'], '', '', '']);
});

test.each([
  ['?open=dravix%3A%2F%2Fmeet%3Fid%3D7&x=1#part', 'dravix://meet?id=7', '?x=1#part'],
  ['sign-in?state=s1', '//?code=c%2F1&state=s1', ''],
])('a link in the address opens once: %s', async (query, link, rest) => {
  const page = await open(query);
  expect((await started(page)).at(-1)).toBe(link);
  expect(page.url()).toBe(server.url + rest);
  await page.reload();
  expect((await started(page)).at(-1)).toBe('');
});

test('the cloud sign-in takes the place of the page and comes back to it', async () => {
  const page = await open();
  const next = page.waitForEvent('load');
  await page.evaluate((url) => kivo.goToRedirectUrl(url), `${server.url}sign-in?state=s2`);
  await next;
  expect((await started(page)).at(-1)).toBe('//?code=c%2F1&state=s2');
});

test('an upload sends its parts byte for byte and tells how far it is', async () => {
  const page = await open();
  const answer = await page.evaluate(async () => {
    const { sendFiles } = kivo;
    let progress: number[] = [];
    sendFiles.start('upload');
    sendFiles.addText('Content-Disposition: form-data; name="text"', 'Grüße\n\r\n--');
    sendFiles.addBase64(
      'Content-Disposition: form-data; name="data"; filename="a.bin"\r\nContent-Type: application/octet-stream',
      'AP+ADQo=',
    );
    sendFiles.setHeader('Authorization', 'Basic YTpi');
    sendFiles.progress = (...values) => (progress = values);
    const values = await new Promise((resolve) => sendFiles.send((...all) => resolve(all)));
    return { values, progress };
  });
  const { headers, body } = server.uploads.pop()!;
  const [, boundary] = /^multipart\/form-data; boundary=(.+)$/.exec(headers['content-type']!)!;
  const expected = Buffer.concat([
    Buffer.from(
      `--${boundary}\r\nContent-Disposition: form-data; name="text"\r\n\r\nGrüße\n\r\n--\r\n--${boundary}\r\n` +
        'Content-Disposition: form-data; name="data"; filename="a.bin"\r\nContent-Type: application/octet-stream\r\n\r\n',
    ),
    Buffer.from([0, 255, 128, 13, 10]),
    Buffer.from(`\r\n--${boundary}--\r\n`),
  ]);
  expect(body).toEqual(expected);
  expect(headers.authorization).toBe('Basic YTpi');
  expect(answer).toEqual({ values: [true, 200, 'taken'], progress: [body.length, body.length] });
});

test('each upload is answered, so that the next one goes out', async () => {
  const page = await open();
  const answers = page.evaluate(async () => {
    const { sendFiles } = kivo;
    const send = (url: string, file?: string) => {
      sendFiles.start(url);
      if (file) sendFiles.addFile('Content-Disposition: form-data; name="files[]"', file);
      else sendFiles.addText('Content-Disposition: form-data; name="text"', 'text');
      return new Promise((resolve) => sendFiles.send(resolve));
    };
    return Promise.all([send('held-upload'), send('upload', 'missing.zip'), send('missing'), send('upload')]);
  });
  await expect.poll(() => server.held.length).toBe(1);
  server.held.pop();
  await page.evaluate(() => kivo.sendFiles.cancel());
  expect(await answers).toEqual([false, false, false, true]);
});

test('a download is saved, and one that is cancelled or missing is told as failed', async () => {
  const page = await open();
  await page.evaluate(() => {
    const load = (url: string) =>
      kivo.downloadFile(
        (...values) => heard.push(['download', url, ...values.slice(1, 6)]),
        url,
        '',
        'fax.pdf',
      );
    load('missing');
    load('file?1');
    const id = load('file?2');
    setTimeout(() => kivo.cancelDownload(id), 300);
  });
  const reports = (url: string) =>
    page.evaluate((of) => heard.filter((report) => report[1] === of).map((report) => report.slice(2)), url);
  await expect.poll(() => reports('missing')).toEqual([['', '404', 0, 0, false]]);
  await expect
    .poll(() => reports('file?2'))
    .toEqual([
      ['fax.pdf', '', 5, 10, true],
      ['', '0', 0, 0, false],
    ]);

  const saved = page.waitForEvent('download');
  for (const response of server.held.splice(0)) response.end(' part');
  const download = await saved;
  expect(download.suggestedFilename()).toBe('fax.pdf');
  expect(await readFile(await download.path(), 'utf8')).toBe('first part');
  expect((await reports('file?1')).at(-1)).toEqual(['fax.pdf', '200', 10, 10, false]);
});
