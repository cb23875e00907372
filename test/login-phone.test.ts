import { openManualLogin, phoneScreen, press, skipTour } from './visit.ts';
import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { useBrowser } from './browser.ts';
import { useCompany } from './company.ts';

const company = useCompany({ platform: 'android' });
const browser = useBrowser(company.browserArgs);
let page: Page;

beforeEach(async () => {
  page = await browser.newPage(phoneScreen);
  await page.clock.install();
  await page.goto(company.address);
  await press(button('Accept'));
});
afterEach(() => {
  company.servers.troubles.end();
  company.servers.actions.changePerson({ person: 'ann', password: 'pw1' });
});

const button = (name: string) => page.getByRole('button', { name }).last();

const ann = () => button('Ann Reed');
const cutOff = () => page.getByText('No server connection.');
const killServer = () => company.servers.troubles.make({ at: 'service', cut: true });

/** Sets the client up with her deployment code. It restarts and logs in by itself. */
async function deploy(): Promise<void> {
  await page.getByLabel('Enter Authentication Key').fill('5550000001');
  await press(button('Login'));
  await ann().waitFor();
  await skipTour(page);
}

async function logInByHand(user = 'ann', password = 'pw1'): Promise<void> {
  await openManualLogin(page);
  await page.getByLabel('Server Hostname').fill(' uc.test ');
  await page.getByLabel('Enter Email or Login ID').fill(user);
  await press(button('Next'));
  await page.getByLabel('Password', { exact: true }).fill(password);
  await press(button('Login'));
}

/** Puts the clock forward until the condition holds. */
const wait = (condition: () => Promise<boolean>, step = 5000) =>
  expect
    .poll(async () => (await condition()) || (await page.clock.fastForward(step), condition()), {
      timeout: 20_000,
    })
    .toBe(true);

test('a deployed client works on without its server, and offers to restart when it is back', async () => {
  await deploy();
  const answer = company.servers.troubles.make({ at: 'service', hold: true });
  const revive = killServer();
  await page.reload();
  await wait(() => page.getByText('Connecting...').isVisible(), 500);
  await wait(() => page.getByText('There has been a problem communicating with server').isVisible(), 1000);
  answer();
  await ann().waitFor();
  await cutOff().waitFor();
  // Her record from the directory stays stored, although the directory can't be asked.
  await page.evaluate('CONTACTS.isFullyLoaded()');
  expect(await page.evaluate('STORAGE.getUserContact().then(({ _isComposite }) => _isComposite)')).toBe(
    undefined,
  );
  revive();
  await wait(() => button('Restart').isVisible(), 60_000);
  const restart = page.waitForEvent('load');
  await press(button('Restart'));
  await restart;
  await ann().waitFor();
  await cutOff().waitFor({ state: 'hidden' });
});

test('a server that refuses all logins just after its restart doesn’t sign users out', async () => {
  await deploy();
  const { actions, troubles } = company.servers;
  const isConnected = () => page.evaluate<boolean>('WSP.isLoggedIn()');
  await wait(isConnected);
  const refuse = (code: string) =>
    troubles.make({ at: 'attach', times: 2, answer: { body: JSON.stringify({ code, message: {} }) } });
  for (const code of ['AUTHENTICATION_FAILED', 'SERVER_STARTING']) {
    refuse(code);
    actions.dropLinks({ person: 'ann' });
    await wait(async () => !(await isConnected()), 0);
    await wait(isConnected);
  }
  expect(await page.getByText('Authentication failed.').count()).toBe(0);

  refuse('AUTHENTICATION_FAILED');
  await page.reload();
  await wait(() => ann().isVisible());
});

test('a changed password ends in one notice, and then in the login, also without the server', async () => {
  await logInByHand();
  await ann().waitFor();
  await wait(() => page.evaluate('CONTACTS.isSyncDone()'), 100);
  // Without this, her configuration would bring the new password.
  company.servers.company.configurationTokens.clear();
  company.servers.actions.changePerson({ person: 'ann', password: 'pw2' });
  const notice = page.getByText('Authentication failed.');
  await wait(() => notice.isVisible());
  expect(await notice.count()).toBe(1);
  await press(button('OK'));
  await wait(() => page.getByLabel('Server Hostname').isVisible(), 500);

  killServer();
  await page.reload();
  await wait(() => button('Retry').isVisible(), 10_000);
  expect(await ann().count()).toBe(0);
});

test('typed credentials open nothing while the server is away', async () => {
  await deploy();
  await press(ann());
  await press(button('Log out'));
  await press(button('Yes'));
  await wait(() => page.getByLabel('Enter Email or Login ID').isVisible(), 1000);
  killServer();
  await page.getByLabel('Enter Email or Login ID').fill('eve');
  await press(button('Next'));
  await page.getByLabel('Password', { exact: true }).fill('anything');
  await press(button('Login'));
  await wait(() => page.getByText('Error code: 41').isVisible(), 1000);
  expect(await ann().count()).toBe(0);
});

test('a login at a silent server can be cancelled after a while', async () => {
  await deploy();
  await press(ann());
  await press(button('Log out'));
  await press(button('Yes'));
  const user = page.getByLabel('Enter Email or Login ID');
  const password = page.getByLabel('Password', { exact: true });
  await wait(() => user.isVisible(), 1000);
  await user.fill('ann');
  await press(button('Next'));
  await password.fill('pw1');
  const end = company.servers.troubles.make({ at: 'attach', silent: true });
  await password.press('Enter');
  await expect.poll(() => page.clock.runFor(1000).then(() => button('Cancel').isVisible())).toBe(true);
  await press(button('Cancel'));
  // The page is back when the field has the focus.
  await expect.poll(() => password.evaluate((field) => field === document.activeElement)).toBe(true);
  end();
  await password.press('Enter');
  await wait(() => ann().isVisible(), 500);
});

test('an automatic login at a silent server says so, and offers a retry', async () => {
  await deploy();
  const silence = (at: string) => company.servers.troubles.make({ at, silent: true });
  // The server is silent at three moments: when the app looks for it, during the login, and after it.
  let end = silence('getServerInfo');
  await page.reload();
  for (const next of ['attach', 'getFeaturesV2', '']) {
    await expect.poll(() => page.clock.runFor(2000).then(() => button('Retry').isVisible())).toBe(true);
    // The app is still trying.
    for (const text of ['Connecting...', 'There has been a problem communicating with server'])
      await page.getByText(text).waitFor();
    end();
    if (next) end = silence(next);
    await press(button('Retry'));
    await button('Retry').waitFor({ state: 'hidden' });
  }
  await ann().waitFor();
});

test('a new configuration is applied without the user', async () => {
  await deploy();
  company.servers.actions.setCompany({ configurationVersion: 8 });
  const version = () =>
    page.evaluate(`Number(SETTINGS.get('general.config_version'))`).catch(() => undefined);
  await wait(async () => (await version()) === 8, 30_000);
  await ann().waitFor();
});
