import { beforeEach, expect, test } from 'vitest';
import { CALL_LOGS } from '../calls/history/index.ts';
import { CONTACTS } from '../store/contacts/index.ts';
import { SEARCHES } from './recent-searches.ts';
import { STORAGE } from '../store/storage.ts';

let stored: unknown[];
let legacy: string[];

const recent = async () =>
  (await SEARCHES.get()).map((each) => JSON.stringify(Object.values(each)[1])).join(' ');

beforeEach(async () => {
  [stored, legacy] = [[], []];
  Object.assign(STORAGE, {
    getSearches: async () => stored,
    setSearches: async (list: unknown[]) => void (stored = list),
    getOldSearches: async () => legacy,
    clearOldSearches: async () => void (legacy = []),
  });
  Object.assign(CONTACTS, { getContactById: (id: string) => (id.startsWith('c') ? id : null) });
  Object.assign(CALL_LOGS, { getCallById: (id: string) => (id.startsWith('s') ? id : undefined) });
  await SEARCHES.onStart();
});

test('the newest is first, none is there twice, and a hundred are kept', async () => {
  await Promise.all(Array.from({ length: 101 }, (_, count) => SEARCHES.add('contact', { id: `c${count}` })));
  await SEARCHES.add('number', { number: 'c98' });
  await expect(SEARCHES.add('contact', { id: 'c200', isExternal: true })).rejects.toThrow();
  expect(stored).toHaveLength(100);
  expect(stored.slice(0, 2)).toEqual([
    { type: 'number', id: 'c98' },
    { type: 'contact', id: 'c100' },
  ]);
  expect(stored.at(-1)).toEqual({ type: 'contact', id: 'c1' });
});

test('the ids of earlier versions are converted once', async () => {
  legacy = ['c1', 'gone', 's1'];
  expect(await recent()).toBe('"c1" "s1"');
  expect([stored, legacy]).toEqual([[{ type: 'contact', id: 'c1' }, 'gone', { type: 'call', id: 's1' }], []]);
});

test('a list with broken elements gives the rest', async () => {
  stored = [null, 7, { type: 'contact' }, { type: 'other', id: 'c1' }, { type: 'number', id: '2002' }];
  await SEARCHES.add('contact', { id: 'c1' });
  expect(await recent()).toBe('"c1" "2002"');
});
