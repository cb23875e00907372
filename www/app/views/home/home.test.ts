import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Deferred } from '../../core/deferred.ts';
import { Gathering } from './gathering.ts';
import { rechecked, toggled, type Position } from './panel.ts';
import type { HomeEntry, Source } from './sources.ts';

test.each<[Position, number, number, Position, Position]>([
  // The position, the window's height, the tiles' height, the position after a tap, and after a check.
  ['open', 800, 200, 'halfway', 'open'],
  ['open', 800, 350, 'closed', 'open'],
  ['open', 510, 100, 'closed', 'open'],
  ['halfway', 800, 400, 'open', 'closed'],
  ['closed', 800, 200, 'open', 'halfway'],
])('a panel that is %s in a window of %i over tiles of %i', (position, window, tiles, tapped, checked) => {
  const heights = { window, page: window - 100, tiles };
  expect([toggled(position, heights), rechecked(position, heights)]).toEqual([tapped, checked]);
});

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const entries = (...times: number[]) => times.map((time) => ({ key: `k${time}`, time }) as HomeEntry);
const source = (name: string, read: Source['read']): Source => ({
  name,
  read,
  follows: (message) => message.name === name,
});

function gather(...sources: Source[]) {
  const shown: string[] = [];
  const life = new AbortController();
  const gathering = new Gathering(
    sources,
    (all) => shown.push(all.map(({ time }) => time).join(' ')),
    life.signal,
  );
  gathering.start();
  return { gathering, shown, life };
}

test('slow and failing sources block no other, and late entries are sorted in', async () => {
  const late = new Deferred<HomeEntry[]>();
  const { shown } = gather(
    source('late', () => late.promise),
    source('broken', () => Promise.reject(new Error('down'))),
    source('calls', () => entries(1, 3)),
  );
  await vi.runAllTimersAsync();
  late.resolve(entries(2));
  await vi.runAllTimersAsync();
  expect(shown).toEqual(['3 1', '3 2 1']);
});

test('a burst of messages is read once, stale answers are ignored, and nothing is reported after the end', async () => {
  const answers: Deferred<HomeEntry[]>[] = [];
  const { gathering, shown, life } = gather(
    source('chatNotif', () => answers[answers.push(new Deferred()) - 1]!.promise),
  );
  for (let count = 0; count < 50; count++) gathering.hear({ name: 'chatNotif' });
  await vi.runAllTimersAsync();
  answers[1]!.resolve(entries(2));
  answers[0]!.resolve(entries(1));
  await vi.runAllTimersAsync();
  gathering.hear({ name: 'chatNotif' });
  life.abort();
  await vi.runAllTimersAsync();
  expect([answers.length, shown]).toEqual([2, ['2']]);
});
