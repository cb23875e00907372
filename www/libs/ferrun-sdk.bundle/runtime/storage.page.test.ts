import { beforeEach, expect, test, vi } from 'vitest';
import { SealedStore } from './storage.ts';

beforeEach(() => localStorage.clear());

test('a token at rest is unreadable, and read back by every window of the profile', async () => {
  const stores = [new SealedStore(localStorage), new SealedStore(localStorage)] as const;
  // Both stores make their key at the same moment.
  await Promise.all([stores[0].setItem('a', 'secret Ü 1'), stores[1].setItem('b', 'secret 2')]);
  expect(Object.values(localStorage).join()).not.toMatch(/secret|c2VjcmV0/);
  expect(await stores[1].getItem('a')).toBe('secret Ü 1');
  expect(await stores[0].getItem('b')).toBe('secret 2');
  await stores[0].removeItem('a');
  expect(await stores[1].getItem('a')).toBeUndefined();
});

test('a plain value from before is read and sealed', async () => {
  localStorage.setItem('@vorlund/token', '{"access_token":"secret"}');
  const store = new SealedStore(localStorage);
  expect(await store.getItem('@vorlund/token')).toBe('{"access_token":"secret"}');
  expect(localStorage.getItem('@vorlund/token')).not.toContain('secret');
  expect(await store.getItem('@vorlund/token')).toBe('{"access_token":"secret"}');
});

test('what was sealed under a lost key is absent', async () => {
  await new SealedStore(localStorage).setItem('a', 'secret');
  const [name, text] = Object.entries(localStorage)[0]!;
  localStorage.setItem(name, text.slice(0, -8) + 'AAAAAAA=');
  expect(await new SealedStore(localStorage).getItem('a')).toBeUndefined();
});

test('without cryptography nothing is written down', async () => {
  vi.stubGlobal('indexedDB', undefined);
  const store = new SealedStore(localStorage);
  await store.setItem('a', 'secret');
  expect(await store.getItem('a')).toBe('secret');
  expect(localStorage).toHaveLength(0);
  vi.unstubAllGlobals();
});
