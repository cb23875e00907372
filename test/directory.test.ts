import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { writeDirectoryFile } from '../dev/servers/company/directory-file.ts';
import type { globals } from '../www/app/globals.ts';
import type { SettingsTree } from '../www/app/core/settings/tree.ts';
import type { DataStore } from '../www/app/store/datastore.ts';
import { useBrowser } from './browser.ts';
import { useCompany } from './company.ts';

type App = typeof globals & { DATASTORE: DataStore; settings: SettingsTree };

const LIST = 'synchronizeDirectoryContacts';
const CHUNK = 'getDirectoryContacts';

const company = useCompany({ people: 10_000 });
const browser = useBrowser(company.browserArgs);

afterEach(() => company.servers.troubles.end());

/** Opens the app with Ann's account and the directory from the device. */
async function open(page: Page, { softphone = false, offline = false } = {}): Promise<Page> {
  await page.goto(company.address);
  await page.getByRole('button', { name: 'Accept' }).waitFor();
  // Without a softphone, even a large directory comes in chunks.
  if (!softphone) await page.evaluate('void (PSP.supported = () => false)');
  await page.evaluate(async (isOffline) => {
    const { COMMS, CONTACTS, DATASTORE, SETTINGS, USER, kivo } = globalThis as unknown as App;
    await SETTINGS.loaded();
    SETTINGS.setLoggedIn();
    const account = { server_ip: 'uc.test', user_name: 'ann', password: 'pw1' };
    for (const name of ['server_ip', 'user_name', 'password'] as const) {
      SETTINGS.setAccountValue(name, account[name]);
    }
    COMMS.setServer('uc.test', 'ann', 'pw1');
    await DATASTORE.onStart();
    kivo.app.launchedWithoutServer = isOffline;
    if (isOffline) await USER.loadFromDatastore().catch(() => {});
    else await USER.getAccountInfo(true);
    await CONTACTS.onStart();
    await CONTACTS.isFullyLoaded();
  }, offline);
  return page;
}

const sync = (page: Page) =>
  page.evaluate(() =>
    (globalThis as unknown as App).CONTACTS.startSync().then(
      () => 'done',
      () => 'given up',
    ),
  );

/** The names of the people found by this text. */
const find = (page: Page, text: string) =>
  page.evaluate((typed) => {
    const found = (globalThis as unknown as App).CONTACTS.getContacts(typed);
    return found.map(({ firstName, lastName }) => `${firstName} ${lastName}`);
  }, text);

const caller = (page: Page, number: string) =>
  page.evaluate((dialled) => {
    const contact = (globalThis as unknown as App).CONTACTS.getContactByPhone(dialled);
    return contact && `${contact.firstName} ${contact.lastName}`;
  }, number);

/** The number of requests of each kind since the given moment. */
function asked(since = 0): Record<string, number> {
  const names = company.servers.arrivals.all.filter(({ number }) => number > since).map(({ name }) => name);
  return {
    lists: names.filter((name) => name === LIST).length,
    chunks: names.filter((name) => name === CHUNK).length,
  };
}
const now = () => company.servers.arrivals.all.at(-1)?.number ?? 0;

test('10,000 people come in 50 requests, follow the server, and are there without it', async () => {
  const { actions, company: founded } = company.servers;
  const page = await open(await browser.newPage());
  let start = now();
  expect(await sync(page)).toBe('done');
  expect(asked(start)).toEqual({ lists: 1, chunks: 50 });
  expect(await find(page, '')).toHaveLength(10_000);
  const { extension, mobile } = founded.names.get('bob')!;
  expect((await find(page, 'bob hal'))[0]).toBe('Bob Hale');
  for (const number of [extension, mobile, `0${mobile.slice(3)}`, `(030) 555-${extension}`]) {
    expect(await caller(page, number), number).toBe('Bob Hale');
  }

  actions.changePerson({ person: 'bob', record: { lastName: 'Quist', extension: '31000' } });
  actions.removePerson({ person: 'dev' });
  start = now();
  expect(await sync(page)).toBe('done');
  // First a list of all ids, to see whether the stored directory can be kept. Then only the changes.
  expect(asked(start)).toEqual({ lists: 2, chunks: 1 });
  const check = async () => {
    expect(await find(page, 'bob quist')).toEqual(['Bob Quist']);
    expect(await find(page, '')).toHaveLength(9999);
    expect(await caller(page, '31000')).toBe('Bob Quist');
    expect(await caller(page, extension)).toBeNull();
  };
  await check();

  await page.route('**/kvt/**', (route) => route.abort());
  await open(page, { offline: true });
  await check();
});

test('a chunk that fails is retried, and the sync isn’t done without it', async () => {
  const { actions, company: founded, troubles } = company.servers;
  const page = await open(await browser.newPage());
  await page.clock.install();
  troubles.make({ at: CHUNK, times: 2, cut: true });
  troubles.make({ at: CHUNK, times: 2, answer: { status: 500 } });
  troubles.make({ at: CHUNK, times: 1, answer: { body: '{"result":' } });
  const synced = sync(page);
  // In small steps, as each request has a time limit.
  await expect
    .poll(async () => (await page.clock.runFor(500), find(page, '')), { timeout: 60_000 })
    .toHaveLength(founded.people.size);
  expect(await synced).toBe('done');

  // A person changes, and the server keeps refusing to give the new record.
  actions.changePerson({ person: 'bob', record: { lastName: 'Moss' } });
  const end = troubles.make({ at: CHUNK, answer: { status: 500 } });
  const failed = sync(page);
  const stamp = () => page.evaluate(() => (globalThis as unknown as App).STORAGE.getContactsTimestamp());
  const before = await stamp();
  await expect
    .poll(async () => (await page.clock.runFor(400_000), page.evaluate('CONTACTS.contactsSyncFailed')), {
      timeout: 60_000,
    })
    .toBe(true);
  for (let wait = 0; wait < 10; wait++) await page.clock.runFor(300_000);
  expect(await failed).toBe('given up');
  expect(await page.evaluate('[CONTACTS.isSyncDone(), CONTACTS.showRefreshButton()]')).toEqual([false, true]);
  expect(await stamp()).toBe(before);

  // The page asks again by itself: it must be gone before the server gives in.
  await open(page);
  end();
  expect(await find(page, 'bob moss')).toEqual([]);
  expect(await sync(page)).toBe('done');
  expect(await find(page, 'bob moss')).toEqual(['Bob Moss']);
});

test('an answer without lists deletes nobody, and an interrupted refresh is restarted', async () => {
  const { troubles } = company.servers;
  const page = await open(await browser.newPage());
  await sync(page);
  const { length } = await find(page, '');
  troubles.make({ at: LIST, times: 1, answer: { body: '{"result":{"timestamp":"1"}}' } });
  await page.evaluate('CONTACTS.startSync(false, true)');
  expect(await find(page, '')).toHaveLength(length);
  const contactId = [...company.servers.company.people.keys()].slice(0, 2);
  const changes = { modified: { contactId }, unmodified: {}, deletion: true, timestamp: '2' };
  troubles.make({ at: LIST, times: 2, answer: { body: JSON.stringify({ result: changes }) } });
  expect(await sync(page)).toBe('done');
  expect(await find(page, '')).toHaveLength(length);
  // A server that was set up anew doesn't know the time stamp, and names everybody.
  company.servers.company.run = 'new';
  company.servers.actions.removePerson({ person: 'hugo' });
  expect(await sync(page)).toBe('done');
  expect(await find(page, '')).toHaveLength(length - 1);

  const release = troubles.make({ at: CHUNK, hold: true });
  const start = now();
  await page.evaluate('void CONTACTS.startSync(false, true)');
  await expect.poll(() => asked(start).chunks).toBeGreaterThan(0);
  expect(await page.evaluate('STORAGE.getContactsTimestamp()')).toBeFalsy();
  release();
});

test('with a softphone, everybody comes in one encrypted file, with chunks as the fallback', async () => {
  const { actions, company: founded, troubles } = company.servers;
  const page = await browser.newPage();
  /** Starts a device without any directory. */
  const startAfresh = async () => {
    await open(page, { softphone: true });
    await page.evaluate(async () => {
      const { CONTACTS } = globalThis as unknown as App;
      await CONTACTS.onStart(true);
    });
    expect(await find(page, '')).toEqual([]);
    return now();
  };
  // The server writes the file once, and adds the names of those who have changed since then.
  founded.directoryFile = await writeDirectoryFile(founded);
  actions.changePerson({ person: 'bob', record: { lastName: 'Field' } });

  let start = await startAfresh();
  expect(await sync(page)).toBe('done');
  expect(asked(start)).toEqual({ lists: 1, chunks: 1 });
  expect(await find(page, '')).toHaveLength(founded.people.size);
  expect(await find(page, 'bob field')).toEqual(['Bob Field']);

  start = await startAfresh();
  troubles.make({ at: 'GET /kvt/fs/dir/:name', answer: { body: 'no file' } });
  expect(await sync(page)).toBe('done');
  expect(asked(start)).toEqual({ lists: 1, chunks: 50 });
  expect(await find(page, '')).toHaveLength(founded.people.size);
});
