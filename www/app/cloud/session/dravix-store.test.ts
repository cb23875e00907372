import { beforeEach, expect, test, vi } from 'vitest';
import { dravixStore, tokenStore } from './dravix-store.ts';

const KEY = '@vorlund/token';
const ENTRY = 'bbb314a60994e3f8b345919dad1584a0';
/** Written by OpenSSL under the build's passphrase. */
const WRITTEN = 'U2FsdGVkX18REFY0srfTQ8tOdsTwH5ftLbrWdTjSzJpNvVRvO7/jL6nL9GMYQayw';

let entries: Map<string, string>;

beforeEach(() => {
  entries = new Map();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => entries.get(key) ?? null,
    setItem: (key: string, value: string) => entries.set(key, value),
    removeItem: (key: string) => entries.delete(key),
  });
});

test('it reads what OpenSSL has written, and a damaged entry as none', async () => {
  entries.set(ENTRY, WRITTEN);
  expect(await dravixStore.getItem(KEY)).toBe('{"access_token":"a1"}');
  entries.set(ENTRY, WRITTEN.slice(0, -8));
  await expect(dravixStore.getItem(KEY)).rejects.toBe('not found in store');
  await expect(dravixStore.setItem(KEY, '')).rejects.toBe('invalid parametres');
});

test('the token of the former store moves over once, and is gone after a logout', async () => {
  entries.set(KEY, 'former');
  const store = tokenStore({
    getItem: async (key) => entries.get(key),
    setItem: async () => {},
    removeItem: async (key) => entries.delete(key),
  });
  expect(await store.getItem(KEY)).toBe('former');
  expect([...entries.keys()]).toEqual([ENTRY]);
  expect(entries.get(ENTRY)).not.toContain('former');
  expect(await store.getItem(KEY)).toBe('former');
  await store.removeItem(KEY);
  await store.removeItem(KEY);
  expect(await store.getItem(KEY)).toBeUndefined();
});
