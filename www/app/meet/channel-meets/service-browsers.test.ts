import { expect, test } from 'vitest';
import { isSupportedBrowser } from './service-browsers.ts';

test.each([
  ['chrome', '120.0', true],
  ['firefox', '121.0', true],
  ['safari', '11.1', true],
  ['safari', '12.0', false],
  ['ie', '11', true],
  ['ie', '10', false],
  ['edge', '18', false],
])('the service’s room in %s %s', (BF, ver, runs) => {
  expect(isSupportedBrowser({ BF, ver, majVer: parseInt(ver) })).toBe(runs);
});
