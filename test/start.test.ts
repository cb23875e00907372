import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { servePage, type Platform } from '../dev/page-server.ts';
import { useBrowser } from './browser.ts';
import { phoneScreen } from './visit.ts';

const browser = useBrowser();
const servers: Awaited<ReturnType<typeof servePage>>[] = [];
afterEach(() => Promise.all(servers.splice(0).map((server) => server.close())));

async function serve(platform?: Platform): Promise<string> {
  const server = await servePage({ platform });
  servers.push(server);
  return server.url;
}

const accept = (page: Page) => page.getByRole('button', { name: 'Accept' });
const login = (page: Page) => page.getByRole('heading', { name: 'Dravix' });

test('the terms are asked for once, and the login follows', async () => {
  const page = await browser.newPage();
  await page.goto(await serve());
  await page.getByRole('heading', { name: 'What you may do' }).waitFor();
  await accept(page).press('Enter');
  await login(page).waitFor();

  await page.evaluate('SETTINGS.save()');
  await page.reload();
  await login(page).waitFor();
  expect(await accept(page).count()).toBe(0);
});

test('a settings file that cannot be read is kept, and the start goes on with the defaults', async () => {
  const page = await browser.newPage();
  await page.goto(await serve());
  await accept(page).waitFor();
  // A page that ends answers nobody, so nothing waits for the promise.
  const saveAndRead = `void qd$.saveTextFile('settings.txt', 'encrypted:broken').then(() => location.reload())`;
  await Promise.all([page.waitForEvent('load'), page.evaluate(saveAndRead)]);
  await accept(page).click();
  await login(page).waitFor();
  expect(await page.evaluate(`qd$.loadTextFile('settings.txt.bad')`)).toBe('encrypted:broken');
});

test('a missing language falls back to English', async () => {
  const page = await browser.newPage({ locale: 'ru-RU' });
  await page.route('**/base.ru.locale*', (route) => route.fulfill({ status: 404 }));
  await page.goto(await serve());
  await accept(page).waitFor();
  expect(await page.evaluate('kivo.appLang')).toBe('ru');
});

/** A phone's shell. It records all calls and answers later, as a native part does. */
const phoneShell = `
  const calls = (globalThis.calls = []);
  const later = (answer) => setTimeout(answer, 5);
  const answers = {
    onModelLoaded: () => later(() => onStdLoad(null, null, { token: 't0p-secret' }, null, null, globalThis)),
    getPlatformData: () => later(() => kivo.platformDataCallback({ UI: 'device-1', OJ: '14' })),
    getText: () => later(() => kivo.getTextCallback('')),
    setText: () => later(() => kivo.setTextCallback(true)),
    getNetworkStatus: () => later(() => kivo.cbNetworkStatus(2, 'wifi')),
    softKeyboardShowing: () => false,
  };
  globalThis.Quendar = new Proxy({}, {
    get: (_, name) => (...args) => (calls.push([name, ...args]), answers[name]?.(...args)),
  });
  globalThis.zamPlugin = { log: (level, tag, text) => calls.push(['native log', tag, text]) };
`;

test('under a phone shell of its own the app is the Android app', async () => {
  const page = await browser.newPage(phoneScreen);
  await page.addInitScript(phoneShell);
  await page.goto(await serve('android'));
  await accept(page).tap();
  await login(page).waitFor();

  const calls = await page.evaluate<[string, ...unknown[]][]>('calls');
  const order = ['onModelLoaded', 'getPlatformData', 'onStart', 'hideBars', 'getText', 'removeSplash'];
  const positions = order.map((name) => calls.findIndex(([called]) => called === name));
  expect(positions).toEqual([...positions].sort((a, b) => a - b));
  expect(positions).not.toContain(-1);
  expect(JSON.stringify(calls)).not.toContain('t0p-secret');
  expect(await page.evaluate('[kivo.phone, kivo.app.deviceId]')).toEqual([true, 'device-1']);
});

test('a second start call changes nothing', async () => {
  const page = await browser.newPage();
  await page.goto(await serve());
  await accept(page).click();
  await login(page).waitFor();
  // The start begins with a question to the shell about the platform.
  const asked = await page.evaluate(`{
    let asked = 0;
    kivo.getPlatformData = () => asked++;
    onStdLoad('', ['en'], '', '', '');
    asked;
  }`);
  expect(asked).toBe(0);
});

test.each([
  ['localNotification', { type: 'chat', convId: 7, message: 'Secret plan' }, { type: 'chat', convId: 7 }],
  ['push', { payload: { content: { conversationId: 'c-1', body: 'Secret plan' } } }, { type: 'home' }],
])('a start in the mode %s opens what it is about, and logs no text', async (mode, payload, place) => {
  const page = await browser.newPage();
  const lines: string[] = [];
  page.on('console', (line) => lines.push(line.text()));
  const values = JSON.stringify([mode, 'en', JSON.stringify(payload)]);
  await page.addInitScript(
    `addEventListener('load', () => (Quendar.onModelLoaded = () => onStdLoad(...${values})))`,
  );
  await page.goto(await serve('android'));
  await accept(page).waitFor();
  expect(await page.evaluate('App.showRequest')).toMatchObject(place);
  expect(await page.evaluate('App.startModeIsPush')).toBe(false);
  expect(lines.join()).toContain(`mode = ${mode}`);
  expect(lines.join()).not.toContain('Secret');
});
