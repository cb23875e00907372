import { expect, test } from 'vitest';
import { barsOf, getFormattedTime } from './waveform.ts';

test.each([
  ['keep their proportions', [0.25, -0.25, 0.3, 0.3, 0.5, -0.5], 18, [0.5, 0.6, 1]],
  ['of silence are flat', [0, 0], 12, [0, 0]],
  ['are no more than there are levels', [1, 0.5], 600, [1, 0.5]],
  ['need six pixels', [1, 1], 5, []],
])('bars %s', (_, levels, width, bars) => {
  expect(barsOf(levels, width)).toEqual(bars);
});

test.each([
  [59.9, '00:59'],
  [3900, '65:00'],
  [Infinity, '00:00'],
  [NaN, '00:00'],
])('%d seconds read %s', (seconds, text) => {
  expect(getFormattedTime(seconds)).toBe(text);
});
