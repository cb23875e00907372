import { expect, test } from 'vitest';
import { isPassed, panelWidth } from './swipe-place.ts';

const sizes = { row: 400, action: 80, height: 65 };

test.each([
  [-19, 0, undefined],
  [-20, 0, 100],
  [100, 0, 180],
  [-100, 64, 180],
  [-100, -65, undefined],
  [-390, 0, 400],
])('a swipe by %i, %i uncovers %s pixels', (dx, dy, width) => {
  expect(panelWidth({ dx, dy }, sizes)).toBe(width);
});

test('past 30 % of the row it runs the action', () => {
  expect([-119, -120, 119, 120].map((dx) => isPassed({ dx, dy: 0 }, sizes))).toEqual([
    false,
    true,
    false,
    true,
  ]);
});
