import { beforeEach, expect, test, vi } from 'vitest';
import { useDatastore } from './datastore.ts';
import { DATASTORE_IDB as store } from './idb/index.ts';
import { result } from './idb/requests.ts';
import { STORAGE } from './storage.ts';

beforeEach(async () => {
  useDatastore(store);
  await store.onStart(true);
});

test('missing values have defaults, and stored ones keep their type', async () => {
  expect(await STORAGE.getFeatures()).toBeNull();
  expect(await STORAGE.getServerVersion()).toBe('');
  expect(await STORAGE.getStatuses()).toEqual([]);
  expect(await STORAGE.getHighestWspSeq(0)).toBe(0);
  await STORAGE.setHighestWspSeq(1234);
  const place = (id: number, name: string) => ({ id, name, latitude: 0, longitude: 0 });
  const places = { 3: place(3, 'Rome'), 7: place(7, 'Oslo') };
  await STORAGE.setCorpLocations(places);
  expect(await STORAGE.getHighestWspSeq(0)).toBe(1234);
  expect(await STORAGE.getCorpLocations()).toEqual(places);
  await STORAGE.clearHighestWspSeq();
  expect(await STORAGE.getHighestWspSeq(5)).toBe(5);
});

test('credentials come back and cannot be read in the database', async () => {
  const account = { login: 'ann@uc', vmPassword: 'secret-1' };
  const phones = [2, 3].map((id) => ({ id, zrgSipPassword: `secret-${id}` }));
  const token = { access_token: 'secret-4', refresh_token: 'secret-5', expires_in: 60, token_type: 'bearer' };
  const searches = [{ type: 'number', id: '2800,,secret-6#' }];
  await Promise.all([
    STORAGE.setAccountInfo(account),
    STORAGE.setDestinations(phones),
    STORAGE.setFerrunToken(token),
    STORAGE.setSearches(searches),
  ]);
  expect(await STORAGE.getAccountInfo()).toEqual(account);
  expect(await STORAGE.getDestinations()).toEqual(phones);
  expect(await STORAGE.getFerrunToken()).toEqual(token);
  expect(await STORAGE.getSearches()).toEqual(searches);

  const database = await result(indexedDB.open('vorlund'));
  const rows = await result(database.transaction('general_store').objectStore('general_store').getAll());
  database.close();
  expect(rows).toHaveLength(5);
  // Sealed values are in Base64, which may hold any short word by chance, but no "@".
  expect(JSON.stringify(rows)).not.toMatch(/secret|ann@/);
});

test('credentials of earlier versions are read as they are; unreadable ones count as absent', async () => {
  await store.setValue(4, 0, { login: 'ann' });
  await store.setValue(26, 0, {
    sealed: 1,
    iv: btoa('123456789012'),
    data: btoa('sealed with a key that is lost'),
  });
  expect(await STORAGE.getAccountInfo()).toEqual({ login: 'ann' });
  expect(await STORAGE.getFerrunToken()).toBeNull();
});

test('a removal is not overtaken by the sealing before it', async () => {
  void STORAGE.setAccountInfo({ login: 'ann' });
  await STORAGE.clearAccountInfo();
  expect(await STORAGE.getAccountInfo()).toBeNull();
});

test('a page without Web Crypto seals too', async () => {
  await result(indexedDB.deleteDatabase('vorlund-keys'));
  vi.spyOn(crypto, 'subtle', 'get').mockReturnValue(undefined as never);
  // Imported as a second module, as this page has a key already.
  const address = './at-rest.ts?without-web-crypto';
  const { seal, unseal } = (await import(/* @vite-ignore */ address)) as typeof import('./at-rest.ts');
  const sealed = await seal('secret');
  expect(JSON.stringify(sealed)).not.toMatch(/secret/);
  expect(await unseal(sealed)).toBe('secret');
  vi.restoreAllMocks();
});
