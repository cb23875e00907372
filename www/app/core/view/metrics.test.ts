import { afterEach, expect, test } from 'vitest';
import { facts } from '../facts.ts';
import { METRICS } from './metrics.ts';

const names = (width: number) => METRICS.getValidModes(width).map((mode) => mode.name);

afterEach(() => {
  METRICS.currentMode = undefined;
  facts.callCount = () => 0;
});

test.each([
  [899, ['narrow']],
  [900, ['split', 'narrow']],
  [1280, ['wide', 'split', 'narrow']],
])('at %i pixels the usable modes come best first', (width, expected) => {
  expect(names(width)).toEqual(expected);
});

test('a call takes the detail pane of a split screen', () => {
  METRICS.currentMode = METRICS.modes.split;
  expect([METRICS.isSplitScreen(), METRICS.isSplitScreenWithCall()]).toEqual([true, false]);
  facts.callCount = () => 1;
  expect([METRICS.isSplitScreen(), METRICS.isSplitScreenWithCall()]).toEqual([false, true]);
});
