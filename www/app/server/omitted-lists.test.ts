import { expect, test, vi } from 'vitest';
import { thenCheckHasList } from './errors.ts';
import { listOrEmpty } from './omitted-lists.ts';

test.each<[replies: object[], known: unknown[], outcome: unknown]>([
  [[{ result: {} }], [], []],
  [[{ result: { call: null } }], [], []],
  [[{ result: {} }, { result: {} }], ['one'], []],
  [[{ result: {} }, { result: { call: ['one'] } }], ['one'], ['one']],
  [[{ result: { call: [] } }], ['one'], []],
  [[{}], [], 'failed'],
])('the replies %j with the known entries %j give %j', async (replies, known, outcome) => {
  vi.useFakeTimers();
  const left = [...replies];
  const ask = async () => thenCheckHasList('call')(left.shift());
  const list = listOrEmpty(ask, known).catch(() => 'failed');
  await vi.runAllTimersAsync();
  expect([await list, left]).toEqual([outcome, []]);
  vi.useRealTimers();
});
