/*
 * Tests what the app knows about its user, first from a company's test servers and then from its
 * own store. `start` drives the app's globals inside the page and gives a plain summary, so that
 * two starts can be compared. `restartWithoutServer` reloads the same page with the server's paths
 * blocked, so it needs an earlier `start(true)` that has filled the store.
 */
import type { Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { accountOf } from '../dev/servers/company/account.ts';
import type { globals } from '../www/app/globals.ts';
import type { DataStore } from '../www/app/store/datastore.ts';
import { useBrowser } from './browser.ts';
import { useCompany } from './company.ts';
import { letPass, roundTrip } from './page-time.ts';

type App = typeof globals & { DATASTORE: DataStore };

const mailbox = 'Voicemail: Voicemail (6000)';
const company = useCompany();
const browser = useBrowser(company.browserArgs);
let page: Page;

beforeEach(async () => {
  page = await browser.newPage();
  await page.goto(company.address);
  await page.getByRole('button', { name: 'Accept' }).click();
  await page.getByRole('heading', { name: 'Dravix' }).waitFor();
});

/** Starts the app with the server or without it, and gives what it says about its user. */
const start = (hasServer: boolean) =>
  page.evaluate(async (withServer) => {
    // This body runs in the page, where the variables of this module don't exist. So `hasServer`
    // comes in as an argument, and only plain data go back.
    const { COMMS, DATASTORE, SETTINGS, USER, kivo } = globalThis as unknown as App;
    await SETTINGS.loaded();
    const account = { server_ip: 'uc.test', user_name: 'ann', password: 'pw1' };
    for (const name of ['server_ip', 'user_name', 'password'] as const) {
      SETTINGS.set(`accounts.name_of_account.zam.${name}`, account[name]);
    }
    COMMS.setServer('uc.test', 'ann', 'pw1');
    await DATASTORE.onStart();
    if (withServer) {
      await USER.getAccountInfo(true);
      await USER.onStart();
    } else {
      kivo.app.launchedWithoutServer = true;
      // A failed load is ignored here, so that it shows up as a difference in the summary below.
      await USER.loadFromDatastore().catch(() => {});
    }
    return {
      name: USER.account.displayName,
      login: USER.getUserLogin(),
      phones: USER.destinations?.map(({ type, clDisplayLabel }) => `${type}: ${clDisplayLabel}`),
      rights: [USER.isChatEnabled(), USER.isCallLogEnabled(), USER.isPspEnabled(), USER.isBasicUser()],
    };
  }, hasServer);

async function restartWithoutServer() {
  // Repeated, as the app stores these while it goes on. They are the last that a restart needs.
  await expect
    .poll(() => page.evaluate('STORAGE.getDestinations().then(({ length }) => length)'))
    .not.toBe(0);
  // The route outlasts the reload, so the matching requests of the restarted app fail as well. The
  // stored data stay, as the page keeps its browser context.
  await page.route('**/kvt/**', (route) => route.abort());
  await page.reload();
  await page.getByRole('heading', { name: 'Dravix' }).waitFor();
  return start(false);
}

test('a restart without the server shows what the server last told', async () => {
  const { firstName, lastName, address, extension, mobile } = company.servers.company.names.get('ann')!;
  const known = await start(true);
  // The expected texts are put together from the company's own data, so they follow if its people
  // change.
  expect(known).toEqual({
    name: `${firstName} ${lastName}`,
    login: address,
    phones: [`DeskPhone: Desk (${extension})`, `Other: Mobile (${mobile})`, mailbox],
    rights: [true, true, false, false],
  });
  expect(await restartWithoutServer()).toEqual(known);
});

test('another kind of call server lists devices in place of the desk phones', async () => {
  const { actions, company: founded } = company.servers;
  const { mobile } = founded.names.get('ann')!;
  // Set before the start, as the app learns of its phones there.
  actions.setCompany({ callServer: 'KOLBREK_TQ_SEVEN' });
  expect((await start(true)).phones).toEqual([
    `Other: Mobile (${mobile})`,
    mailbox,
    'ctiDevice: Office phone',
    'ctiDevice: RemoteExt 1 (4001)',
  ]);
  // Not equal to the first list, unlike in the test above: a single device named "Desk" takes the
  // place of the two that the server told of.
  expect((await restartWithoutServer()).phones).toEqual([
    `Other: Mobile (${mobile})`,
    mailbox,
    'ctiDevice: Desk',
  ]);
});

test('a name that the user gives a phone is shown, without an endless loop of updates', async () => {
  const { actions, arrivals } = company.servers;
  actions.setCompany({ callServer: 'KOLBREK_TQ_SEVEN' });
  // Installed before the start, so that timers which the app sets from then on use the page's fake
  // clock.
  await page.clock.install();
  await start(true);
  await page.evaluate(async () => {
    const { MODEL, SETTINGS, USER } = globalThis as unknown as App;
    await MODEL.connectToWSP();
    // The first device is renamed, "Office phone" in the test above. The second keeps its label,
    // which shows that the new name reaches only the device it was meant for.
    const { number, clCtiId } = USER.destinations!.find(({ type }) => type === 'ctiDevice')!;
    await SETTINGS.setCtiDeviceLabel({ number: number!, deviceId: clCtiId!, customLabel: 'Corner desk' });
  });
  const phones = () =>
    page.evaluate(() => (globalThis as unknown as App).USER.destinations!.map(({ label }) => label));
  await expect.poll(phones).toEqual(['Mobile', 'Voicemail', 'Corner desk', 'RemoteExt 1']);
  // Counted only once the new name is shown. A loop of updates would add further requests after
  // this point, while the clock moves on.
  const before = arrivals.all.length;
  await letPass(page, 500);
  await roundTrip(page);
  const asked = arrivals.all.slice(before).map(({ name }) => name);
  // Without the acknowledgement of the server's messages, which follows a second later.
  expect(asked.filter((name) => name !== 'proxy ping')).toEqual([]);
});

test('the conferencing server is asked for only when the account has one', async () => {
  const founded = company.servers.company;
  const hostName = () =>
    page.evaluate(async () => {
      const { USER } = globalThis as unknown as App;
      // The account is asked for again at each use, since the test changes it between the two.
      await USER.getAccountInfo(true);
      return (await USER.getZebServerInfo(true))?.hostName;
    });
  await start(true);
  expect(await hostName()).toBeUndefined();
  const { info } = accountOf(founded, founded.names.get('ann')!);
  // Changes the account on the server while the app is running. The same question, which gave
  // nothing before, must now give a host, without a restart.
  Object.assign(info, { collabServerType: 1, collabUsername: 'ann' });
  expect(await hostName()).toBe('conf.test');
});
