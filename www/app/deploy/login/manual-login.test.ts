import { expect, test } from 'vitest';
import { hostIn, withoutServer } from './manual-login.ts';

test.each([
  [' uc.test ', 'uc.test'],
  ['uc.test (Berlin)', 'uc.test'],
  ['https://uc.test/kvt/dravix/?a=b', 'uc.test'],
  ['10.0.0.7:8443', '10.0.0.7:8443'],
])('the server in "%s"', (typed, host) => {
  expect(hostIn(typed)).toBe(host);
});

test.each([
  ['ann@uc.test', 'ann'],
  ['ann@shop.com', 'ann@shop.com'],
  ['@uc.test', '@uc.test'],
  ['ann@uc.test@uc.test', 'ann@uc.test@uc.test'],
  ['ann@uc.test.org', 'ann@uc.test.org'],
])('%s logs in on uc.test as %s', (typed, name) => {
  expect(withoutServer(typed, 'uc.test')).toBe(name);
});
