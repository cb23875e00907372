import type { Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import type { globals } from '../www/app/globals.ts';
import type { SettingsTree } from '../www/app/core/settings/tree.ts';
import type { DataStore } from '../www/app/store/datastore.ts';
import { useBrowser } from './browser.ts';
import { useCompany } from './company.ts';

const PICTURE = 'GET /kvt/fs/contact/:id/image';
const JPEG = 'data:image/jpeg;base64,';

const company = useCompany({ platform: 'android' });
const browser = useBrowser(company.browserArgs);
let page: Page;

type Globals = typeof globals & { DATASTORE: DataStore };

/** Opens the app with an account, and waits until the local database is open. */
async function open(): Promise<void> {
  await page.goto(company.address);
  await page.getByRole('button', { name: 'Accept' }).waitFor();
  await page.evaluate(async () => {
    const { COMMS, DATASTORE, SETTINGS } = globalThis as unknown as Globals;
    const account = { server_ip: 'uc.test', user_name: 'ann', password: 'pw1' };
    for (const name of ['server_ip', 'user_name', 'password'] as const) {
      SETTINGS.set(`accounts.name_of_account.zam.${name}`, account[name]);
    }
    COMMS.setServer('uc.test', 'ann', 'pw1');
    await DATASTORE.onStart();
  });
}

beforeEach(async () => {
  page = await browser.newPage();
  await open();
});

test('a database that the system closes while the app runs is open again a moment later', async () => {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Storage.clearDataForOrigin', {
    origin: new URL(page.url()).origin,
    storageTypes: 'indexeddb',
  });
  await expect
    .poll(() => page.evaluate('DATASTORE.setValue(4, 0, "new").then(() => DATASTORE.getValue(4), String)'))
    .toBe('new');
});

test('what was stored is there after a restart, credentials too', async () => {
  const account = { login: 'ann', vmPassword: '1234' };
  await page.evaluate(async (info) => {
    const { STORAGE } = globalThis as unknown as Globals;
    await STORAGE.setAccountInfo(info);
  }, account);
  await open();
  expect(await page.evaluate(() => (globalThis as unknown as Globals).STORAGE.getAccountInfo())).toEqual(
    account,
  );
});

/** The beginning of the picture, or "none". Before it, what `onProgress` was given. */
const picture = (address: string, refetch = false) =>
  page.evaluate(
    async ([url, again]) => {
      const { IMAGE_CACHE } = globalThis as unknown as Globals;
      const heard: string[] = [];
      const onProgress = (dataUrl: string) => heard.push(dataUrl);
      heard.push(await IMAGE_CACHE.get(url, { refetch: again, onProgress }).catch(() => 'none'));
      return heard.map((dataUrl) => dataUrl.slice(0, 23));
    },
    [address, refetch] as const,
  );

test('a picture is fetched once, with the account, and is then asked for by its age', async () => {
  const { servers } = company;
  const asked = () =>
    servers.arrivals.of(PICTURE).map(({ headers, status }) => [headers!.authorization, status]);
  const address = 'https://uc.test/kvt/fs/contact/c100/image';
  expect(await Promise.all([picture(address), picture(address)])).toEqual([[JPEG], [JPEG]]);
  expect(await picture(address)).toEqual([JPEG]);
  const account = `Basic ${btoa('ann:pw1')}`;
  expect(asked()).toEqual([[account, 200]]);

  expect(await picture(address, true)).toEqual([JPEG, JPEG]);
  expect(asked()).toEqual([
    [account, 200],
    [account, 304],
  ]);
  await servers.stop();
  expect(await picture(address, true)).toEqual([JPEG, JPEG]);
  await servers.listen();
});

test('a missing picture is not asked for again within a minute; no other server sees the password', async () => {
  const { arrivals } = company.servers;
  const before = arrivals.all.length;
  const missing = 'https://uc.test/kvt/fs/contact/nobody/image';
  expect([await picture(missing), await picture(missing)]).toEqual([['none'], ['none']]);
  expect(arrivals.all.slice(before)).toHaveLength(1);
  await page.clock.install({ time: Date.now() + 61_000 });
  expect(await picture(missing)).toEqual(['none']);
  expect(arrivals.all.slice(before)).toHaveLength(2);

  const elsewhere: Record<string, string>[] = [];
  await page.route('https://pictures.test/**', (route) => {
    elsewhere.push(route.request().headers());
    return route.fulfill({
      contentType: 'image/png',
      body: 'png',
      headers: { 'Access-Control-Allow-Origin': '*' },
    });
  });
  expect(await picture('https://pictures.test/ann')).toEqual(['data:image/png;base64,c']);
  expect(elsewhere).toHaveLength(1);
  expect(elsewhere[0]).not.toHaveProperty('authorization');
});

test('a refused account asks for no more pictures until its password is taken again', async () => {
  const { arrivals, troubles } = company.servers;
  const address = 'https://uc.test/kvt/fs/contact/c100/image';
  const other = `${address}?v=2`;
  await page.evaluate(
    () => ((globalThis as unknown as Globals & { settings: SettingsTree }).settings.accountIsLDAP = true),
  );
  const end = troubles.make({ at: PICTURE, answer: { status: 401 } });
  const before = arrivals.of(PICTURE).length;
  expect([await picture(address), await picture(other)]).toEqual([['none'], ['none']]);
  expect(arrivals.of(PICTURE)).toHaveLength(before + 1);
  end();
  await page.evaluate(() => (globalThis as unknown as Globals).SETTINGS.validatePassword('pw1', 1, 'ann'));
  // The picture that has failed isn't requested again within a minute.
  expect([await picture(address), await picture(other)]).toEqual([['none'], [JPEG]]);
});

test('an aborted request for a picture doesn’t end the download for others', async () => {
  const { arrivals, troubles } = company.servers;
  const release = troubles.make({ at: PICTURE, hold: true });
  /** Requests the picture in two views. The named ones end their wait when the download has reached the server. */
  async function waitInTwoViews(leaving: number[]) {
    const before = arrivals.of(PICTURE).length;
    const waiting = await page.evaluateHandle(() => {
      const { IMAGE_CACHE } = globalThis as unknown as Globals;
      const views = [new AbortController(), new AbortController()];
      const address = 'https://uc.test/kvt/fs/contact/c100/image';
      const pictures = views.map(({ signal }) => IMAGE_CACHE.get(address, { signal }));
      return { views, outcomes: Promise.allSettled(pictures) };
    });
    await expect.poll(() => arrivals.of(PICTURE).length).toBe(before + 1);
    await waiting.evaluate(({ views }, places) => places.forEach((place) => views[place]!.abort()), leaving);
    return () => waiting.evaluate(async ({ outcomes }) => (await outcomes).map(({ status }) => status));
  }
  const ofBoth = await waitInTwoViews([0, 1]);
  expect(await ofBoth()).toEqual(['rejected', 'rejected']);
  // The first download was aborted, so this is a new one.
  const ofOne = await waitInTwoViews([1]);
  release();
  expect(await ofOne()).toEqual(['fulfilled', 'rejected']);
});
