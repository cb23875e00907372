import { afterEach, expect, test } from 'vitest';
import { replaceSettings } from '../../../core/settings/tree.ts';
import { compareVersionNumbers, isBetweenVersions, isMinServer } from './compare.ts';

afterEach(() => replaceSettings({}));

test.each([
  { minimum: '9.3', server: '9.2.5', expected: false },
  { minimum: '9.2', server: '9.2.0.104', expected: true },
  { minimum: '9.2.0.104', server: '9.2', expected: true },
  { minimum: '9.1.3.5', server: '9.1.3', expected: true },
  { minimum: '9.1.3.5', server: '9.1.3.4', expected: false },
  { minimum: '10.0', server: '9.7', expected: false },
  { minimum: '9.7', server: '10.0', expected: true },
  { minimum: '7.3.', server: '7.3.2', expected: true },
  { minimum: '7.3.', server: '7.2.9', expected: false },
])('a server $server meets the minimum $minimum: $expected', ({ minimum, server, expected }) => {
  expect(isMinServer(minimum, server)).toBe(expected);
  replaceSettings({ currentServerVersion: { value: server } });
  expect(isMinServer(minimum)).toBe(expected);
});

test('an unknown server meets no minimum', () => {
  expect(isMinServer('7.2.0.')).toBe(false);
});

test.each([
  ['9.1', '9.1.0', 0],
  ['9.1.3', '9.1.3.5', -1],
  ['9.10', '9.9', 1],
  ['10.0', '9.9.9', 1],
] as const)('%s compared with %s is %d', (a, b, expected) => {
  expect(compareVersionNumbers(a, b)).toBe(expected);
});

test.each(['9.x', '', '9..1', '9.1.'])('"%s" is no version', (text) => {
  expect(() => compareVersionNumbers('9.1', text)).toThrow(`${text} is not a valid version number!`);
});

test('the bounds are included, in either order', () => {
  expect(isBetweenVersions('9.2', '9.2', '9.3')).toBe(true);
  expect(isBetweenVersions('9.3.0', '9.3', '9.2')).toBe(true);
  expect(isBetweenVersions('9.3.1', '9.3', '9.2')).toBe(false);
});
