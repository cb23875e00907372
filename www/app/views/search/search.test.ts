import { afterEach, expect, test, vi } from 'vitest';
import { Deferred } from '../../core/deferred.ts';
import { countCalls } from './calls.ts';
import type { SearchRow } from './rows.ts';
import { runSearch } from './run.ts';
import type { Section } from './sections.ts';
import { numberIn, searchTextOf } from './text.ts';

afterEach(() => void vi.useRealTimers());

test.each([
  ['TEL:+1 555 0100', '+1 555 0100'],
  ['callto:2002', '2002'],
  ['"123', '123'],
  ['٠١٢ ٣٤٥٦٧٨٩', '012 3456789'],
  ['۱۱۲', '112'],
  ['０１０－１２３４', '010-1234'],
  ['＋８１（６）６１２３ー４５６７', '+81(6)6123-4567'],
  [' 12p34# ', '12p34#'],
  ['abc', ''],
  ['   ', ''],
])('"%s" offers to dial "%s"', (typed, number) => {
  expect(numberIn(searchTextOf(typed))).toBe(number);
});

test.each([
  ['calls of one kind with one person', 'IN:bob:1 IN:bob:2 OUT:bob:1', 'IN:bob×2 OUT:bob×1'],
  ['a number that has got a name since', 'IN::1 IN:bob:1 IN::2', 'IN:1×2 IN:2×1'],
  ['a full section', 'IN:ann:1 IN:bob:2 IN:cy:3 IN:ann:1', 'IN:ann×2 IN:bob×1'],
  ['calls that are not found', 'IN:nobody:1 IN:bob:2', 'IN:bob×1'],
])('counting %s', (_case, history, rows) => {
  const calls = history.split(' ').map((call) => {
    const [type = '', contactId, phoneNumber = ''] = call.split(':');
    return { type, contactId, phoneNumber };
  });
  const counted = countCalls(calls, ({ contactId }) => contactId !== 'nobody', 2);
  const told = counted.map(
    ({ call, aggregate }) => `${call.type}:${call.contactId || call.phoneNumber}×${aggregate}`,
  );
  expect(told.join(' ')).toBe(rows);
});

test('a slow section blocks no other, is inserted in order, and is ignored after a newer search', async () => {
  vi.useFakeTimers();
  const [slow, slower] = [new Deferred<SearchRow[]>(), new Deferred<SearchRow[]>()];
  const section = (name: string, find: Section['find']): Section => ({ header: () => name, find });
  const sections = [
    section('slow', () => slow.promise),
    section('broken', () => Promise.reject(new Error('down'))),
    section('people', () => [{ key: 'bob' }]),
    section('slower', () => slower.promise),
  ];
  const shown: string[] = [];
  const run = new AbortController();
  runSearch(
    'bo',
    sections,
    (found, isAll) => shown.push(`${found.map(({ header }) => header)} ${isAll}`),
    run.signal,
  );
  await vi.runAllTimersAsync();
  slow.resolve([{ key: 'chat' }]);
  await vi.runAllTimersAsync();
  run.abort();
  slower.resolve([{ key: 'stream' }]);
  await vi.runAllTimersAsync();
  expect(shown).toEqual(['people false', 'slow,people false']);
});
