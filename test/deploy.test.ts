import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { seal } from '../dev/servers/deployment/configuration.ts';
import { json } from '../dev/servers/front/messages.ts';
import type { globals } from '../www/app/globals.ts';
import { buildSettings } from '../www/start/settings.ts';
import { useBrowser } from './browser.ts';
import { useCompany } from './company.ts';
import { phoneScreen, skipTour } from './visit.ts';

const company = useCompany({ platform: 'android' });
const browser = useBrowser(company.browserArgs);
let page: Page;

/** Set by the app on the window. */
declare const ANDROID_PLUGIN: (typeof import('../www/app/device/plugin/index.ts'))['AndroidPlugin'];
declare const kivo: (typeof globals)['kivo'];
declare const DEPLOYU: (typeof globals)['DEPLOYU'];
declare const onLoadFileRequest: (typeof globals)['onLoadFileRequest'];

/** The deployment codes. Ann's has no PIN, Bob's has 2468. */
const [anns, bobs] = ['5550000001', '5550000002'];
const steps = ['nonce', 'token', 'getconfigtokenandurl/:code'].map((step) => `GET /api/v1/${step}`);
const [nonceStep, tokenStep, codeStep] = steps as [string, string, string];
const configStep = 'GET /jxrapi/v1/getconfigforuser';

beforeEach(async () => {
  company.servers.arrivals.all.length = 0;
  page = await browser.newPage(phoneScreen);
  await page.goto(company.address);
  await tap('Accept');
  await code().waitFor();
});
afterEach(() => company.servers.troubles.end());

const button = (name: string) => page.getByRole('button', { name });
const code = () => page.getByLabel('Enter Authentication Key');
const pin = () => page.getByLabel('Enter PIN');

/** Taps a button when no page is moving, as presses are ignored before. */
async function tap(name: string): Promise<void> {
  await button(name).waitFor();
  await expect.poll(() => page.evaluate('kivo.app.userInputEnabled')).toBe(true);
  await button(name).tap();
}

async function submit(text: string): Promise<void> {
  await code().fill(text);
  await tap('Login');
}

/** The user of the client after its restart. Call this before the step that leads to the restart. */
async function configuredFor(): Promise<string> {
  await page.waitForEvent('load');
  const account = () =>
    page.evaluate(() => {
      const { SETTINGS } = globalThis as unknown as typeof globals;
      return [SETTINGS.zamServer(), SETTINGS.zamUser(), SETTINGS.zamPassword()].join(' ');
    });
  await expect.poll(account).toMatch(/\w/);
  return account();
}

/** The requests to the deployment's servers, in order. */
const asked = () =>
  company.servers.arrivals.all
    .filter(({ server }) => /^(redirect|config)/.test(server))
    .map(({ server, name }) => `${server} ${name}`);

const answer = (at: string, value: object, times?: number) =>
  company.servers.troubles.make({ at, answer: json(value), ...(times && { times }) });

test('a code and its PIN configure the client, and no line of the log shows either', async () => {
  await page.evaluate(() => {
    const lines: string[] = [];
    const { log } = ANDROID_PLUGIN;
    Object.assign(globalThis, { lines });
    ANDROID_PLUGIN.log = (level, tag, text) => (lines.push(text), log(level, tag, text));
  });
  await submit('(555) 000-0002 ');
  await pin().fill('1111');
  await tap('Next');
  await page.getByText('Wrong pin').waitFor();
  const lines = await page.evaluate('lines.join("\\n")');
  expect(lines).toContain('submitAuthCode()');
  for (const secret of [bobs, '1111']) expect(lines).not.toContain(secret);
  await tap('OK');
  await pin().fill('2468');
  const configured = configuredFor();
  await tap('Next');
  expect(await configured).toBe('Uc.test Bob pw1');
  expect(asked().slice(-4)).toEqual([
    ...steps.map((step) => `redirect1 ${step}`),
    `configuration ${configStep}`,
  ]);
});

test('each refusal is explained, with its code and the help on it', async () => {
  await page.evaluate(() => {
    kivo.externalUrl = (address) => void Object.assign(globalThis, { opened: address });
  });
  const table: [string, object, string, string][] = [
    [codeStep, { error: 'Authtoken not found' }, 'User account not deployed', '15 (200)'],
    [codeStep, { error: 'Close PIN' }, 'Wrong PIN provided too often', '18 (200)'],
    [codeStep, { error: 'constructor' }, 'Lost connection to the Redirect Server', '14 (200)'],
    [nonceStep, {}, 'Cannot connect to the Redirect Server', '11 (200)'],
    [tokenStep, {}, 'Authentication on Redirect Server failed', '13 (200)'],
    [codeStep, { configtoken: 'x', url: '§' }, 'Cannot reach the Dravix Client Deployment server', '21 (0)'],
  ];
  for (const [at, value, message, number] of table) {
    const end = answer(at, value);
    await submit(anns!);
    await page.getByText(message).waitFor();
    await page.getByText(`Error code: ${number}`).waitFor();
    await page.getByText('More information').tap();
    expect(await page.evaluate('opened')).toBe(`${buildSettings.helpAddress}#${parseInt(number, 10)}`);
    await tap('OK');
    expect(await code().inputValue()).toBe(anns);
    end();
  }
});

test('an invalid configuration is refused, and its address kept', async () => {
  answer(configStep, { general: {} });
  await submit(anns!);
  await page.getByText('Authentication on Redirect Server failed').waitFor();
  expect(await page.evaluate('settings.configRequestUrl')).toMatch(
    /^https:\/\/config\.uc\.test\/jxrapi\/v1\//,
  );
});

test('the second server is asked when the first one gives no nonce, and only then', async () => {
  company.servers.troubles.make({ at: 'redirect1', cut: true, times: 1 });
  const configured = configuredFor();
  await submit(anns!);
  expect(await configured).toBe('Uc.test Ann pw1');
  expect(asked()).toEqual([
    `redirect1 ${nonceStep}`,
    ...steps.map((step) => `redirect2 ${step}`),
    `configuration ${configStep}`,
  ]);
});

test('a spent token is replaced three times', async () => {
  const expired = { error: 'TOKEN EXPIRED' };
  answer(codeStep, expired, 4);
  await submit(anns!);
  await page.getByText('Error code: 14 (200)').waitFor();
  expect(asked()).toEqual(
    Array(4)
      .fill(steps)
      .flat()
      .map((step) => `redirect1 ${step}`),
  );
  await tap('OK');

  answer(codeStep, expired, 3);
  const configured = configuredFor();
  await tap('Login');
  expect(await configured).toBe('Uc.test Ann pw1');
});

test('a server of an older release gets the older form of the request', async () => {
  answer(configStep, { error: 'configtoken not found' });
  const configured = configuredFor();
  await submit(anns!);
  expect(await configured).toBe('Uc.test Ann pw1');
  const [older] = company.servers.arrivals.of(`${configStep}/:token`);
  expect(older!.headers!.authorization).toBeUndefined();
});

test('an answer sealed in the minute before can be read', async () => {
  const [now, before] = [0, 60_000].map((age) => new Date(Date.now() - age).toUTCString()) as [
    string,
    string,
  ];
  const tree = {
    general: {},
    accounts: { 'name of account': { zam: { server_ip: 'uc.test', user_name: 'ann' } } },
  };
  const parts = { api: 'v1/getconfigforuser', date: before, bearer: 'c-1', nonce: 'n' };
  answer(codeStep, { configtoken: 'c-1', url: 'config.uc.test' });
  const sealed = json({ config: seal(JSON.stringify(tree), parts), nonce: 'n' });
  company.servers.troubles.make({
    at: configStep,
    answer: { ...sealed, headers: { ...sealed.headers, Date: now } },
  });
  await submit(anns!);
  // The password is missing in that configuration.
  await page.getByText('Sign in to uc.test as ann').waitFor();
  await page.getByLabel('Enter Password').fill('pw1');
  const configured = configuredFor();
  await page.keyboard.press('Enter');
  expect(await configured).toBe('uc.test ann pw1');
});

/** The link on Ann's other device. */
const anotherDevicesLink = () =>
  page.evaluate(async () => {
    const headers = { Authorization: `Basic ${btoa('ann:pw1')}` };
    const entry = await (await fetch('/jxrapi/v1/getLink/ann/c100', { headers })).json();
    return entry.link as string;
  });

test('a scanned link brings the configuration from the device that shows it', async () => {
  const link = await anotherDevicesLink();
  const scan = async (text: string) => {
    await page.evaluate((shown) => {
      ANDROID_PLUGIN.scanBarcode = async () => shown;
    }, text);
    await tap('Scan QR code');
  };
  await scan('https://www.example.org/');
  await page.getByText('not a valid client deployment code').waitFor();
  await tap('OK');
  await scan(link.replace(/token=.*/, 'token=of-another-time'));
  await page.getByText('The code has expired').waitFor();
  await tap('OK');
  const configured = configuredFor();
  await scan(link);
  expect(await configured).toBe('Uc.test Ann pw1');
});

test('a link configures a new client at once; one that has an account asks first', async () => {
  const link = (to: string) => `dravix://redirectserver?authtoken=${to}&from=mail`;
  const open = (to: string) => page.goto(`${company.address}?open=${encodeURIComponent(link(to))}`);
  await open(anns!);
  expect(await configuredFor()).toBe('Uc.test Ann pw1');
  await skipTour(page);

  await open('5550000004');
  const question = page.getByText(/from uc\.test \(Ann\) to uc\.test \(Dev\)\?/);
  await question.waitFor();
  await tap('Cancel');
  await question.waitFor({ state: 'detached' });

  // Only the PIN tells whose account it is. The page after it shows that.
  await page.evaluate((url) => onLoadFileRequest(url), link(bobs!));
  await page.getByText(/from uc\.test \(Ann\) to redirect/).waitFor();
  await tap('OK');
  await pin().fill('2468');
  await tap('Next');
  await page.getByText('Sign in to uc.test as Bob').waitFor();
  const stayed = configuredFor();
  await page.reload();
  expect(await stayed).toBe('Uc.test Ann pw1');
  await page.locator('.maindiv').first().waitFor();

  await page.evaluate((url) => {
    const pressed = new Promise((resolve) => {
      const press = ({ target }: FocusEvent) => {
        const button = (target as Element).closest<HTMLElement>('dialog button');
        if (!button) return;
        removeEventListener('focusin', press);
        requestAnimationFrame(() => {
          const down = new KeyboardEvent('keydown', { key: ' ', bubbles: true, cancelable: true });
          if (button.dispatchEvent(down)) button.click();
          resolve(true);
        });
      };
      addEventListener('focusin', press);
    });
    Object.assign(window, { pressed });
    onLoadFileRequest(url);
  }, link('5550000004'));
  await question.waitFor();
  // The question must not count as agreed to if the user was typing elsewhere at that moment.
  expect(await page.evaluate('pressed')).toBe(true);
  await page.locator('dialog :focus', { hasText: 'Cancel' }).waitFor();
  const changed = configuredFor();
  await tap('OK');
  expect(await changed).not.toContain('Ann');

  // The question also names the server for future configurations. If that refuses the next user, nothing is said
  // about the present one.
  const zam = { server_ip: 'other.test', user_name: 'bob' };
  answer(configStep, { general: {}, accounts: { 'name of account': { zam } } });
  await page.locator('.maindiv').first().waitFor();
  answer(codeStep, { configtoken: 'c-1', url: 'config.other.test' });
  await page.evaluate((url) => onLoadFileRequest(url), link(anns!));
  await page.getByText('to other.test (bob), config.other.test?').waitFor();
  await tap('OK');
  await page.getByText('Sign in to other.test as bob').waitFor();
  await page.getByLabel('Enter Password').fill('wrong');
  await page.keyboard.press('Enter');
  await page.getByText('Invalid password, retry').waitFor();
  expect(await page.locator('dialog[open]').count()).toBe(1);
  const kept = configuredFor();
  await page.reload();
  expect(await kept).toContain('Uc.test');
});

test('a newer code ends the one that is still on its way', async () => {
  const release = company.servers.troubles.make({ at: codeStep, hold: true, times: 1 });
  await submit(bobs!);
  await expect.poll(asked).toContain(`redirect1 ${codeStep}`);
  const configured = configuredFor();
  await page.evaluate((newer) => DEPLOYU.submitAuthCode(newer), anns);
  release();
  expect(await configured).toBe('Uc.test Ann pw1');
});

test('without a network the client says so, and lets the person try again', async () => {
  await page.context().setOffline(true);
  await submit(anns!);
  await page.getByText('There is no network connection available.').waitFor();
  await page.context().setOffline(false);
  await tap('Retry');
  const configured = configuredFor();
  await tap('Login');
  expect(await configured).toBe('Uc.test Ann pw1');
});
