/*
 * Checks that credentials survive the way into an Authorization header and back, how user names
 * are shortened, and the form of random identifiers.
 */
import { expect, test } from 'vitest';
import {
  convertUPN,
  createRealUUID,
  decodeBase64Unicode,
  encodeBase64,
  makeBasicAuth,
  unmakeBasicAuth,
} from './credentials.ts';

test('credentials come back as they went, whatever they hold', () => {
  // The three characters take 2, 3 and 4 bytes in UTF-8; nine bytes make twelve digits without
  // padding.
  expect(encodeBase64('ä€😀')).toBe('w6Tigqzwn5iA');
  expect(decodeBase64Unicode('w6Tigqzwn5iA')).toBe('ä€😀');
  expect(makeBasicAuth('anna', 'a:b')).toBe('Basic YW5uYTphOmI=');
  // Only the first colon separates, so the password keeps its own.
  expect(unmakeBasicAuth(makeBasicAuth('jürgen', 'pä:ss'))).toEqual({ user: 'jürgen', password: 'pä:ss' });
  expect(unmakeBasicAuth('')).toEqual({ user: '', password: '' });
});

test.each([
  ['anna@shop.com@tenant', 'anna@shop.com'],
  ['anna@shop.com', 'anna@shop.com'],
  ['anna', 'anna'],
])('servers know %s as %s', (user, converted) => {
  expect(convertUPN(user)).toBe(converted);
  // The header carries the shortened name, so the original cannot be read back.
  expect(unmakeBasicAuth(makeBasicAuth(user, 'x')).user).toBe(converted);
});

test('identifiers are of version 4 and differ', () => {
  const ids = Array.from({ length: 50 }, createRealUUID);
  for (const id of ids)
    expect(id).toMatch(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/);
  expect(new Set(ids).size).toBe(50);
});
