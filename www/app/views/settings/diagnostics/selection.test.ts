import { expect, test } from 'vitest';
import { judgeSelection } from './selection.ts';

const LIMIT = 15_728_640;
const files = (sizes: Record<string, number | undefined>) =>
  Object.entries(sizes).map(([name, size = 0]) => ({ name, size }));

test.each([
  [{}, { 'a.PDF': LIMIT }, ['a.PDF'], false],
  [{ 'a.png': 2 }, { 'b.png': 1, 'c.png': LIMIT - 2 }, [], true],
  [{ 'a.png': LIMIT }, { 'a.png': LIMIT }, [], false],
  [{}, { png: 1, 'b.exe': 2 * LIMIT, 'c.zip': 1 }, ['c.zip'], false],
])('to %o, of %o come %o', (attached, picked, added, isTooLarge) => {
  const result = judgeSelection(files(attached), files(picked));
  expect([result.added.map(({ name }) => name), result.isTooLarge]).toEqual([added, isTooLarge]);
});
