import type { Page } from 'playwright-core';
import decodeQR from 'qr/decode.js';
import { afterEach, describe, expect, test } from 'vitest';
import { accountOf, softphonesOf } from '../dev/servers/company/account.ts';
import { useBrowser } from './browser.ts';
import { useCompany } from './company.ts';
import { settingsOf } from './settings-page.ts';
import { openAs, openManualLogin, phoneScreen, press } from './visit.ts';
import { giveVoice, switchSoftphoneOn, voiceArgs } from './voice.ts';

const CONFIGURATION = 'GET /jxrapi/v1/getconfigforuser';
const founding = { softphones: true, selfDeployment: 'varied' } as const;

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last();
const ownNumber = (page: Page) =>
  page.evaluate(`String(SETTINGS.get('accounts.name_of_account.pbx.sip_user_name'))`);
const inApp = (page: Page) => page.getByRole('button', { name: 'Ann Reed' }).first().waitFor();

/** The text that a camera reads from the code on the screen. */
async function scan(page: Page, label: string): Promise<string> {
  const picture = await page.getByRole('img', { name: `QR code for ${label}` }).screenshot();
  const { width, height, data } = await page.evaluate(async (png) => {
    const image = await createImageBitmap(
      new Blob([Uint8Array.from(atob(png), (each) => each.charCodeAt(0))]),
    );
    const canvas = new OffscreenCanvas(image.width, image.height).getContext('2d')!;
    canvas.drawImage(image, 0, 0);
    const pixels = canvas.getImageData(0, 0, image.width, image.height);
    return { width: image.width, height: image.height, data: pixels.data.join() };
  }, picture.toString('base64'));
  return decodeQR({ width, height, data: Uint8Array.from(data.split(','), Number) });
}

describe('in a browser', () => {
  const company = useCompany(founding);
  const browser = useBrowser(company.browserArgs);
  company.browserArgs.push(...voiceArgs);

  test('the configuration comes by itself, and Ann gives the client her other number', async () => {
    const { troubles, arrivals } = company.servers;
    const release = troubles.make({ at: 'GET /jxrapi/v1/getTokenAndUrl', hold: true });
    const page = await openAs(company, browser, 'ann', { prepare: (each) => giveVoice(each, 'ann') });
    await switchSoftphoneOn(page);
    await page.evaluate('window.isSamePage = true');
    release();
    await expect.poll(() => ownNumber(page)).toBe('82001');
    await expect.poll(() => page.evaluate('PSP.isPSPReady()')).toBe(true);
    expect(await page.evaluate('[isSamePage, settings.ftueComplete, SETTINGS.zamPassword()]')).toEqual([
      true,
      true,
      'pw1',
    ]);

    // A link that somebody sends changes nothing here, and isn't even read.
    await page.evaluate(`onLoadFileRequest('dravix://redirectserver?authtoken=5550000002&from=mail')`);

    const settings = settingsOf(page);
    await settings.open();
    await settings.go('General', 'Self Deployment');
    const configure = async () => {
      await settings.choose('My Numbers', 'Tablet (92001)');
      await press(settings.button('Configure this client'));
      await page.getByText('from Softphone (82001) to Tablet (92001)?').waitFor();
      await press(button(page, 'OK'));
    };
    await page.getByRole('img', { name: 'QR code for Softphone (82001)' }).waitFor();
    company.servers.company.deviceTokens.clear();
    await configure();
    await settings.hears('Failed to self deploy');
    await page.getByRole('img', { name: 'QR code for Softphone (82001)' }).waitFor();
    await configure();
    await expect.poll(() => ownNumber(page)).toBe('92001');
    await expect
      .poll(() => page.evaluate('PSP.isPSPReady() && USER.activeSipPhoneDest?.number'))
      .toBe('92001');
    expect(JSON.stringify(arrivals.of('sip REGISTER').at(-1))).toContain('92001');
    await page.getByRole('button', { name: 'Tablet (92001)' }).waitFor();
    const all = company.servers.company;
    expect([...accountOf(all, all.names.get('ann')!).claims.keys()]).toEqual([507]);
    expect(arrivals.of('GET /api/v1/nonce')).toEqual([]);
  });

  test('a password that was changed at the server comes with the configuration, and the session goes on', async () => {
    // The configuration comes although the server fails at the first two requests for it.
    for (const at of ['GET /jxrapi/v1/getLink/:login/:contact', 'GET /jxrapi/v1/getTokenAndUrl'])
      company.servers.troubles.make({ at, times: 1, answer: { status: 500 } });
    const page = await openAs(company, browser, 'bob', { prepare: (each) => each.clock.install() });
    const waitOn = async () => {
      await page.clock.fastForward(10_000);
      return page.evaluate('Boolean(settings.configRequestUrl)');
    };
    await expect.poll(waitOn, { timeout: 25_000 }).toBe(true);
    await page.evaluate('window.isSamePage = true');
    company.servers.actions.changePerson({ person: 'bob', password: 'pw2' });
    const passTime = async () => {
      await page.clock.fastForward(1000);
      return page.evaluate('window.isSamePage && WSP.isLoggedIn() && SETTINGS.zamPassword()');
    };
    await expect.poll(passTime, { timeout: 25_000 }).toBe('pw2');
    expect(await page.evaluate('USER.getAccountInfo(true).then(({ contactID }) => contactID)')).toBeTruthy();
  });
});

describe('on a phone', () => {
  const company = useCompany({ ...founding, platform: 'android', shell: true });
  const browser = useBrowser(company.browserArgs);
  afterEach(() => company.servers.troubles.end());

  async function freshPhone(): Promise<Page> {
    const page = await browser.newPage(phoneScreen);
    await page.addInitScript(`window.logBeforeRestart = sessionStorage.getItem('host.log')`);
    await page.goto(company.address);
    await press(button(page, 'Accept'));
    await page.getByLabel('Enter Authentication Key').waitFor();
    return page;
  }

  async function typeLogin(page: Page, user: string, password: string): Promise<void> {
    await openManualLogin(page);
    await page.getByLabel('Server Hostname').fill('uc.test');
    await page.getByLabel('Enter Email or Login ID').fill(user);
    await page.keyboard.press('Enter');
    await page.getByLabel('Password', { exact: true }).fill(password);
    await press(button(page, 'Login'));
  }

  async function scanWith(phone: Page, link: string): Promise<void> {
    await phone.context().grantPermissions(['camera']);
    await expect
      .poll(() => phone.evaluate(`zamPlugin.hasPermissions(['android.permission.CAMERA'])`))
      .toBe(true);
    await phone.evaluate(`shell.hands.scanner.show(${JSON.stringify(link)})`);
    await press(button(phone, 'Scan QR code'));
  }

  test('the code on one screen sets the next device up, once, and expires', async () => {
    const shows = await openAs(company, browser, 'ann', { prepare: (page) => page.clock.install() });
    await shows.evaluate(`kivo.app.sendBroadcastMessage({ name: 'showSubPage', view: 'selfDeployment' })`);
    await press(shows.getByRole('combobox', { name: 'My Numbers' }));
    await press(shows.getByRole('option', { name: 'Tablet (92001)' }));
    const link = await scan(shows, 'Tablet (92001)');

    const [next, late] = await Promise.all([freshPhone(), freshPhone()]);
    await scanWith(next, link);
    await inApp(next);
    expect(await ownNumber(next)).toBe('92001');
    await next.close();
    await scanWith(late, link);
    await late.getByText('Error code: 24').waitFor();

    await shows.clock.fastForward(240_000);
    await shows.getByText('The code has expired.').waitFor();
    // A time that is too long for a timer.
    company.servers.actions.setLinkLife({ seconds: 30 * 86_400 });
    await press(button(shows, 'Refresh'));
    await shows.getByRole('img', { name: 'QR code for Softphone (82001)' }).waitFor();
    await shows.clock.fastForward(1000);
    expect(await scan(shows, 'Softphone (82001)')).toMatch(/^dravix:/);
  });

  test('a typed login: a wrong password first, then a choice of two numbers, and no secret in the log', async () => {
    const page = await freshPhone();
    await typeLogin(page, 'ann', 'mistyped');
    await page.getByText('The username or password is incorrect').waitFor();
    await press(button(page, 'OK'));
    expect(await page.getByLabel('Enter Username').inputValue()).toBe('ann');
    await page.getByLabel('Enter Password').fill('pw1');
    await page.keyboard.press('Enter');
    const tablet = page.getByText('Tablet (92001)');
    await tablet.waitFor();
    const all = company.servers.company;
    const tokens = [...all.deviceTokens.keys()];
    await press(tablet);
    await inApp(page);
    expect(await ownNumber(page)).toBe('92001');

    const sipPasswords = softphonesOf(all, all.names.get('ann')!).map((line) => String(line.zrgSipPassword));
    const written = await page.evaluate<string>('logBeforeRestart');
    expect(written).toContain('the user selected Tablet (92001)');
    const secrets = [...tokens, ...all.configurationTokens.keys(), ...sipPasswords, 'pw1', 'mistyped'];
    expect(secrets.filter((secret) => written.includes(secret))).toEqual([]);
  });

  test('Cancel ends a deployment under way, and a user without one reads the code', async () => {
    const { troubles, arrivals } = company.servers;
    const page = await freshPhone();
    const asked = () => arrivals.of(CONFIGURATION).length;
    const before = asked();
    troubles.make({ at: CONFIGURATION, hold: true });
    await typeLogin(page, 'bob', 'pw1');
    await expect.poll(asked).toBeGreaterThan(before);
    const ended = page.waitForEvent('requestfailed', (request) => request.url().includes('getconfigforuser'));
    await press(page.locator('.gate-wait').getByRole('button', { name: 'Cancel' }));
    await ended;
    troubles.end();
    await button(page, 'Scan QR code').waitFor();
    await typeLogin(page, 'lena', 'pw1');
    await page.getByText('Error code: 45').waitFor();
    expect(await page.evaluate('SETTINGS.zamUser()')).toBe('');
  });
});

describe('on Windows', () => {
  const company = useCompany({ ...founding, platform: 'win10', shell: true });
  const browser = useBrowser(company.browserArgs);

  async function computerWith(key: string, record: object): Promise<Page> {
    const page = await browser.newPage();
    const text = JSON.stringify({ host: 'uc.test', ...record });
    await page.addInitScript(`localStorage.setItem('${key}', ${JSON.stringify(text)})`);
    await page.goto(company.address);
    await press(button(page, 'Accept'));
    return page;
  }

  test('a former client’s account is imported when the user says so', async () => {
    const account = { username: 'ann', password: 'pw1', sipUserName: '92001' };
    const page = await computerWith('shell.formerAccount', account);
    await page.getByText('Ann Reed (ann)').waitFor();
    await press(button(page, 'No'));
    await press(button(page, 'Import'));
    await press(button(page, 'Yes'));
    await inApp(page);
    expect(await ownNumber(page)).toBe('92001');

    // Opening an expired link later has no effect.
    await page.reload();
    await inApp(page);
    for (const code of ['9000000001', '9000000002']) {
      await page.evaluate(`onLoadFileRequest('dravix://redirectserver?authtoken=${code}&from=mail')`);
      await page.getByText('User account not deployed').waitFor();
      expect(await page.getByText('Do you want to import').count()).toBe(0);
      await press(button(page, 'OK'));
    }
  });

  test('a prepared computer shows the login filled in', async () => {
    const page = await computerWith('shell.simpleDeployment', { username: 'bob' });
    await expect.poll(() => page.getByLabel('Enter Email or Login ID').inputValue()).toBe('bob');
    expect(await page.getByLabel('Server Hostname').inputValue()).toBe('uc.test');
  });
});
