import { expect, test } from 'vitest';
import { whoGivesWay } from './watch-limit.ts';

const people = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, index) => `p${from + index}`);

test.each<[what: string, seen: string[], excess: number, leaving: string[]]>([
  ['nobody on the screen: the oldest, and some to spare', [], 1, people(0, 31)],
  ['the oldest on the screen', people(0, 200), 1, people(200, 231)],
  ['few others', people(10, 299), 5, people(0, 10)],
  ['not enough others', people(2, 299), 5, [...people(0, 2), ...people(2, 5)]],
  ['all on the screen: no more than it takes', people(0, 299), 1, people(0, 1)],
])('%s', (_what, seen, excess, leaving) => {
  expect(whoGivesWay(people(0, 299), excess, (login) => seen.includes(login))).toEqual(leaving);
});
