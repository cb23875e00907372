/*
 * Checks that a pinch counts every 50 pixels begun as one step of 20 percent, and stays within 20
 * and 300.
 */
import { expect, test } from 'vitest';
import { pinched } from './zoom.ts';

test.each([
  [100, 0, 100],
  [100, 1, 120],
  [100, 51, 140],
  [100, -50, 80],
  [280, 400, 300],
  [40, -400, 20],
])('from %i%%, fingers that part by %i pixels zoom to %i%%', (level, change, expected) => {
  expect(pinched(level, change)).toBe(expected);
});
