import { expect, test } from 'vitest';
import { convertUPN, makeBasicAuth, unmakeBasicAuth } from './basic-auth.ts';

test('credentials come back as they went, whatever they hold', () => {
  expect(makeBasicAuth('anna', 'a:b')).toBe('Basic YW5uYTphOmI=');
  expect(unmakeBasicAuth(makeBasicAuth('jürgen', 'pä:ss'))).toEqual({ user: 'jürgen', password: 'pä:ss' });
  expect(unmakeBasicAuth('')).toEqual({ user: '', password: '' });
});

test.each([
  ['anna@shop.com@tenant', 'anna@shop.com'],
  ['anna@shop.com', 'anna@shop.com'],
  ['anna', 'anna'],
])('servers know %s as %s', (user, converted) => {
  expect(convertUPN(user)).toBe(converted);
  expect(unmakeBasicAuth(makeBasicAuth(user, 'x')).user).toBe(converted);
});
