import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { Locale } from '../../core/locale.ts';
import { en } from '../../../lang/en.ts';
import { replaceSettings } from '../../core/settings/tree.ts';
import { storeNames } from '../datastore.ts';
import { DATASTORE_IDB as store } from './index.ts';
import { result } from './requests.ts';

// The tests are one run of the app, in this order.

const signIn = (server: string, user: string) =>
  replaceSettings({
    accounts: { name_of_account: { zam: { server_ip: { value: server }, user_name: { value: user } } } },
  });

beforeAll(() => {
  Object.assign(Locale, en);
  signIn('a.example', 'ann');
});
afterEach(() => void vi.restoreAllMocks());

async function openAs(version: number): Promise<IDBDatabase> {
  const request = indexedDB.open('vorlund', version);
  request.onupgradeneeded = () => request.result.createObjectStore('later');
  return result(request);
}

test("a later version's database is replaced, and whoever waited gets the new one", async () => {
  (await openAs(6)).close();
  const waiting = store.getInitPromise().then(() => store.getValue(1));
  await expect(store.setValue(1, 0, 'too early')).rejects.toThrow('not open');

  await store.onStart();

  expect(await waiting).toBe('');
  const database = await result(indexedDB.open('vorlund'));
  expect(database.version).toBe(5);
  expect([...database.objectStoreNames].toSorted()).toEqual([...storeNames].toSorted());
  expect([...database.transaction('chat_history').objectStore('chat_history').indexNames]).toEqual([
    'conv',
    'id',
  ]);
  database.close();
});

test.each([
  ['the same user', 'a.example', 'Ann@a.example', false, 'kept'],
  ['a clean start', 'a.example', 'ann', true, ''],
  ['another user', 'a.example', 'bob', false, ''],
  ['another server', 'b.example', 'ann', false, ''],
])('%s finds the right data', async (_case, server, user, clean, expected) => {
  signIn('a.example', 'ann');
  await store.onStart();
  await store.setValue(4, 0, 'kept');
  await store.populateCallHistory('MISSED', []);

  signIn(server, user);
  const start = store.onStart(clean);
  const early = store.getInitPromise().then(() => store.setValue(9, 0, 'early'));
  await start;

  expect(await store.getValue(4)).toBe(expected);
  expect('MISSED' in (await store.getAllCallHistory())).toBe(Boolean(expected));
  await early;
  expect(await store.getValue(9)).toBe('early');
});

test('what cannot be emptied for another user goes with the whole database', async () => {
  signIn('a.example', 'ann');
  await store.onStart();
  await store.setValue(4, 0, "Ann's");
  signIn('a.example', 'bob');
  vi.spyOn(IDBObjectStore.prototype, 'clear').mockImplementation(() => {
    throw new Error('broken');
  });
  await store.onStart();
  expect(await store.getValue(4)).toBe('');
  expect(store.dbConnectionStatus()).toBe(true);
});

test('another window may replace the database; a second later version in a run is left alone', async () => {
  const other = await openAs(7);
  expect(store.dbConnectionStatus()).toBe(false);
  await expect.poll(() => document.body.textContent).toContain(en.S.DatabaseError);
  await expect(store.getValue(4)).rejects.toThrow('not open');
  other.close();
  await expect(store.onStart()).rejects.toHaveProperty('name', 'VersionError');
  await expect(store.getInitPromise()).rejects.toHaveProperty('name', 'VersionError');
});
