import { expect, test } from 'vitest';
import { changeFilter } from './filter.ts';

const header = (text: string) => ({ text, isFromHeader: true });
const box = (text: string) => ({ text, isFromHeader: false });

test.each([
  [box(''), header('ann'), false, header('ann')],
  [header('ann'), header(''), false, header('')],
  [box('ann'), header(''), false, box('ann')],
  [box('ann'), header(''), true, header('')],
  [box('ann'), header('bob'), false, header('bob')],
  [header('ann'), box(''), false, box('')],
  [box('ann'), header('ann'), false, box('ann')],
])('%j, then %j, reset %s', (before, typed, reset, after) => {
  expect(changeFilter(before, typed, reset)).toEqual(after);
});
