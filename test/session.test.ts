import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { globals } from '../www/app/globals.ts';
import { useBrowser } from './browser.ts';
import { useCompany } from './company.ts';

const company = useCompany();
const browser = useBrowser(company.browserArgs);
let page: Page;

/** The messages on the page's bus: those about the session as its status, all others by name. */
const heard = () => page.evaluate<(string | number)[]>('heard');

/** Opens the local database and logs in, as the app does after the sign-in. */
async function logIn(): Promise<void> {
  await page.goto(company.address);
  await page.getByRole('button', { name: 'Accept' }).waitFor();
  await page.evaluate(async () => {
    const { COMMS, DATASTORE_IDB, MODEL, SETTINGS, addAppMessageListener } =
      globalThis as unknown as typeof globals;
    const heard: (string | number)[] = [];
    Object.assign(globalThis, { heard });
    addAppMessageListener(
      (message) => void heard.push(message.name === 'wspStatus' ? message.status : message.name),
    );
    const account = { server_ip: 'uc.test', user_name: 'ann', password: 'pw1' };
    for (const name of ['server_ip', 'user_name', 'password'] as const) {
      SETTINGS.setAccountValue(name, account[name]);
    }
    COMMS.setServer('uc.test', 'ann', 'pw1');
    await DATASTORE_IDB.onStart(false);
    await MODEL.connectToWSP();
  });
}

beforeEach(async () => {
  page = await browser.newPage();
  await logIn();
});
afterEach(() => company.servers.troubles.end());

const push = (command: number) =>
  company.servers.actions.push({ to: 'ann', message: { source: 'notif', command, message: {} } });

/** Whether the server has nothing left to repeat for this page. */
const acknowledged = () =>
  expect
    .poll(() => [...company.servers.company.sessions].find(({ link }) => link)?.waiting, { timeout: 3000 })
    .toEqual([]);

test('what somebody changes on the control page reaches the app', async () => {
  const control = await page.context().newPage();
  await control.goto('https://localhost/control');
  await control.getByLabel('What').first().selectOption('The call server failed');
  await control.getByRole('button', { name: 'Send' }).click();
  await expect.poll(heard).toContain('pbxFailure');
  await acknowledged();
});

test('no message is lost when the server crashes, and a dead link is replaced unnoticed', async () => {
  await company.servers.stop();
  await expect.poll(heard).toContain(-3);
  push(2053);
  push(2064);
  await company.servers.listen();
  await page.evaluate('WSP.reconnect()');
  await expect.poll(heard, { timeout: 10_000 }).toContain('groupPresenceUpdated');
  const notable = (await heard()).filter((name) => typeof name === 'number' || /^(pbx|groupP)/.test(name));
  expect(notable).toEqual([1, -3, 1, 'pbxFailure', 'groupPresenceUpdated']);
  await acknowledged();

  // After a change of the network, the link looks open, but nothing arrives.
  for (const { link } of company.servers.company.sessions) if (link) link.send = () => {};
  push(2053);
  await page.evaluate(`dispatchEvent(new Event('online'))`);
  const later = async () => (await heard()).slice((await heard()).indexOf('groupPresenceUpdated') + 1);
  await expect.poll(later, { timeout: 10_000 }).toContain('pbxFailure');
  expect((await later()).filter((name) => typeof name === 'number')).toEqual([]);
});

test('a reloaded page resumes the session after the last message', async () => {
  push(2053);
  await acknowledged();
  await page.goto('about:blank');
  push(2064);
  await logIn();
  await expect.poll(heard).toContain('groupPresenceUpdated');
  expect(await heard()).not.toContain('pbxFailure');
});
