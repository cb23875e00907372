import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { json } from '../dev/servers/front/messages.ts';
import { useBrowser } from './browser.ts';
import { useCompany } from './company.ts';
import { openManualLogin, phoneScreen, press } from './visit.ts';

const company = useCompany({ platform: 'android' });
const browser = useBrowser(company.browserArgs);

const openPopup = 'Quendar.openRemote = (id, url) => void open(url)';

/**
 * Opens the app on a phone, whose shell shows the platform's page in a window of its own, and catches the address
 * that leads back.
 */
async function openPhone(): Promise<Page> {
  const page = await browser.newPage(phoneScreen);
  await page.goto(company.address);
  await page.evaluate(openPopup);
  await page.getByRole('button', { name: 'Accept' }).tap();
  return page;
}

async function signIn(page: Page, signInPage: Page): Promise<void> {
  await signInPage.getByLabel('Password').fill('pw1');
  const answer = signInPage.waitForResponse((response) => response.status() === 302);
  await signInPage.keyboard.press('Enter');
  const { location } = (await answer).headers();
  expect(location).toMatch(/^dravix:\/\/\?code=/);
  await signInPage.close();
  await page.evaluate(`onLoadFileRequest(${JSON.stringify(location)})`);
}

test('a code for a cloud user leads to the platform’s page, and back into the app', async () => {
  const page = await openPhone();
  const carla = page.getByRole('button', { name: 'Carla Mendes' }).first();
  const popup = page.waitForEvent('popup');
  await page.getByLabel('Enter Authentication Key').fill('5550000003');
  // Waits until no page is moving, as presses are ignored before.
  await expect.poll(() => page.evaluate('kivo.app.userInputEnabled')).toBe(true);
  await page.getByRole('button', { name: 'Login' }).tap();
  await signIn(page, await popup);
  await carla.waitFor();
  expect(await page.evaluate('SETTINGS.isWZAuthEnable()')).toBe(true);

  await page.reload();
  await carla.waitFor();
  const { exchanged } = company.servers.company.cloud.tokens;
  expect(exchanged.length).toBeGreaterThan(0);
  expect(new Set(exchanged).size).toBe(exchanged.length);

  // A stranger's link, with Carla's name and a server of his own.
  const zam = {
    server_ip: 'mallory.test',
    user_name: 'carla',
    auth_provider: 'Ferrun',
    email: 'carla@uc.test',
  };
  company.servers.troubles.make({
    at: 'GET /jxrapi/v1/getconfigforuser',
    answer: json({ general: {}, accounts: { 'name of account': { zam } } }),
  });
  await page.evaluate(`onLoadFileRequest('dravix://redirectserver?authtoken=5550000003&from=mail')`);
  await page.getByText('from uc.test (carla@uc.test) to mallory.test (carla@uc.test)?').waitFor();
  await press(page.getByRole('button', { name: 'OK' }));
  const account = page.getByText('Sign in to mallory.test as carla@uc.test');
  await account.waitFor();
  await page.evaluate(openPopup);
  const opened = page.waitForEvent('popup');
  await press(page.getByRole('button', { name: 'Next →' }));
  // Waits until the window has loaded its page, as it can't be closed before.
  const signInPage = await opened;
  await signInPage.getByLabel('Password').waitFor();
  await signInPage.close();

  // She goes back, and is still signed in.
  await account.waitFor({ state: 'hidden' });
  await Promise.all([page.waitForEvent('load'), press(page.getByRole('button', { name: 'Cancel' }))]);
  await carla.waitFor();
  const { arrivals } = company.servers;
  const atStranger = arrivals.all.filter(({ headers }) => headers?.host === 'mallory.test');
  expect(new Set(atStranger.map(({ name }) => name))).toEqual(new Set(['POST /kvt/v1/wzauthstatus']));
});

test('a cloud user’s typed login finds her configuration with her token', async () => {
  const page = await openPhone();
  await openManualLogin(page);
  await page.getByLabel('Server Hostname').fill('uc.test');
  await page.getByLabel('Enter Email or Login ID').fill('carla@uc.test');
  const popup = page.waitForEvent('popup');
  await page.keyboard.press('Enter');
  await signIn(page, await popup);
  await page.getByRole('button', { name: 'Carla Mendes' }).first().waitFor();
  expect(await page.evaluate('SETTINGS.isDeployed() && SETTINGS.isWZAuthEnable()')).toBe(true);

  // She logs out, of which the platform's page doesn't hear. It asks whoever comes next all the same.
  company.servers.troubles.make({ at: 'GET /signin/logout', times: 1, answer: { status: 503 } });
  const restart = page.waitForEvent('load');
  await page.evaluate('void SETTINGS.factoryReset(true)');
  await restart;
  await page.evaluate(openPopup);
  await page.getByLabel('Enter Email or Login ID').fill('carla@uc.test');
  const next = page.waitForEvent('popup');
  await page.keyboard.press('Enter');
  await (await next).getByLabel('Password').waitFor();
});
