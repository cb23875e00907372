import { expect, test } from 'vitest';
import { fromItems, toItems } from './wheel-times.ts';

test.each([
  [9, 2, false, '09 00', [9, 0]],
  [9, 3, false, '09 05', [9, 5]],
  [23, 58, false, '23 55', [23, 55]],
  [23, 58, true, '11 55 PM', [23, 55]],
  [0, 30, true, '12 30 AM', [0, 30]],
  [15, 0, true, '3 00 PM', [15, 0]],
  [12, 10, true, '12 10 PM', [12, 10]],
])('%i:%i, with 12 hours %s, opens at %s', (hour, min, is12Hour, shown, saved) => {
  const items = toItems({ hour, min }, is12Hour);
  expect(items.join(' ')).toBe(shown);
  expect(Object.values(fromItems(items))).toEqual(saved);
});
