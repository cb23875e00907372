import { readFile } from 'node:fs/promises';
import { strFromU8, unzipSync } from 'fflate';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { useBrowser } from './browser.ts';
import { startHostServer } from './host-server.ts';

// Set on the window by `test/host-page.ts` and the host.
declare const ask: typeof import('../www/host/app.fixture.ts').ask;
declare const heard: typeof import('../www/host/app.fixture.ts').heard;
declare const Quendar: typeof import('../www/host/quendar.ts').quendar;
declare const QdSendFiles: typeof import('../www/host/uploads.ts').sendFiles;
declare const zamPlugin: typeof import('../www/host/native-plugin.ts').nativePlugin;

const browser = useBrowser();
let server: Awaited<ReturnType<typeof startHostServer>>;

beforeAll(async () => {
  server = await startHostServer();
});
afterAll(() => server.close());

/** The values with which the host starts the app on this page. */
async function started(page: Page): Promise<unknown[]> {
  await page.waitForFunction(() => heard.some(([entry]) => entry === 'onStdLoad'));
  return page.evaluate(() => heard.find(([entry]) => entry === 'onStdLoad')!.slice(1));
}

async function open(query = ''): Promise<Page> {
  const page = await browser.newPage();
  await page.goto(server.url + query);
  await started(page);
  return page;
}

test('a restart tells its reason once and loses neither text nor log', async () => {
  const page = await open();
  expect(await started(page)).toEqual(['', ['en'], '', '', '']);
  const next = page.waitForEvent('load');
  await page.evaluate(() => {
    zamPlugin.log(4, 'App', 'refused: ß');
    const save = (text: string) =>
      ask('setTextCallback', () => Quendar.setText('settings.txt', text, '_internal'));
    // Like the app, which sends the second write when it has been told of the first.
    void save('x'.repeat(2_000_000)).then(() => save('newest'));
    Quendar.nativeFunc('loadapp:authFailed');
  });
  await next;
  expect(await started(page)).toEqual(['authFailed', ['en'], '', '', '']);
  const text = await page.evaluate(() =>
    ask('getTextCallback', () => Quendar.getText('settings.txt', '_internal')),
  );
  expect(text).toEqual(['newest']);

  await page.evaluate(() => {
    QdSendFiles.start('upload');
    const { fileName } = JSON.parse(zamPlugin.makeLogArchive());
    QdSendFiles.addFile('Content-Disposition: form-data; name="files[]"', fileName);
    return ask('sendFiles.callback', QdSendFiles.send);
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
  const signIn = `${server.url}sign-in?state=s2`;
  await page.evaluate((url) => Quendar.openRemote('DRAVIXWZ', url, null, 0, -1, -1, -1, -1), signIn);
  await next;
  expect((await started(page)).at(-1)).toBe('//?code=c%2F1&state=s2');
});

test('an upload sends its parts byte for byte and tells how far it is', async () => {
  const page = await open();
  const answer = await page.evaluate(() => {
    QdSendFiles.start('upload');
    QdSendFiles.addText('Content-Disposition: form-data; name="text"', 'Grüße\n\r\n--');
    QdSendFiles.addBase64(
      'Content-Disposition: form-data; name="data"; filename="a.bin"\r\nContent-Type: application/octet-stream',
      'AP+ADQo=',
    );
    QdSendFiles.setHeader('Authorization', 'Basic YTpi');
    return ask('sendFiles.callback', QdSendFiles.send);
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
  expect(answer).toEqual([true, 200, 'taken']);
  const progress = await page.evaluate(() => heard.findLast(([entry]) => entry === 'sendFiles.progress'));
  expect(progress!.slice(1)).toEqual([body.length, body.length]);
});

test('an upload that fails or is cancelled is answered too, and the next one goes out', async () => {
  const page = await open();
  const send = (url: string, file?: string) =>
    page.evaluate(
      async ([to, name]) => {
        QdSendFiles.start(to!);
        if (name) QdSendFiles.addFile('Content-Disposition: form-data; name="files[]"', name);
        return (await ask('sendFiles.callback', QdSendFiles.send))[0];
      },
      [url, file],
    );
  expect(await send('missing')).toBe(false);
  expect(await send('upload', 'missing.zip')).toBe(false);
  const held = send('held-upload');
  await expect.poll(() => server.held.length).toBe(1);
  server.held.pop();
  await page.evaluate(() => QdSendFiles.cancel());
  expect(await held).toBe(false);
  expect(await send('upload')).toBe(true);
});

test('a download is saved, and one that is cancelled or missing is told as failed', async () => {
  const page = await open();
  const load = (id: number, url: string) =>
    page.evaluate(([of, from]) => Quendar.download(of, from, '', 'fax.pdf', null, null, null), [
      id,
      url,
    ] as const);
  const reports = (id: number) =>
    page.evaluate((of) => heard.filter((report) => report[1] === of).map((report) => report.slice(2)), id);
  await load(1, 'missing');
  await expect.poll(() => reports(1)).toEqual([['', '404', 0, 0, false]]);

  const begun = ['fax.pdf', '', 5, 10, true];
  await load(2, 'file');
  await load(3, 'file');
  for (const id of [2, 3]) await expect.poll(() => reports(id)).toEqual([begun]);
  await load(2, '');
  await expect.poll(() => reports(2)).toEqual([begun, ['', '0', 0, 0, false]]);

  const saved = page.waitForEvent('download');
  for (const response of server.held.splice(0)) response.end(' part');
  const download = await saved;
  expect(download.suggestedFilename()).toBe('fax.pdf');
  expect(await readFile(await download.path(), 'utf8')).toBe('first part');
  expect((await reports(3)).at(-1)).toEqual(['fax.pdf', '200', 10, 10, false]);
});
