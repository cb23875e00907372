/*
 * Checks word search over names, numbers and accented or non-Latin letters, and the joining of
 * ranges that mark matches.
 */
import { expect, test } from 'vitest';
import { condenseMatches, searchFilter } from './search.ts';

test.each([
  ['John Smith', 'smi  jo', true],
  ['John Smith', 'smi\u00a0jo', true],
  ['John Smith', 'smi joe', false],
  ['John Smith', '   ', false],
  ['John Smith', '', false],
  ['', 'smi', false],
  ['Room 42', 42, true],
  ['Jürgen Novák', 'jurgen novak', true],
  ['Jurgen Novak', 'Jürgen Novák', true],
  ["Pat O'Neil", 'o’neil', true],
  ['Łukasz Семёнов', 'lukasz семенов', true],
  ['İpek Işık', 'ipek IŞIK', true],
  ['김민수', '가', false],
])('"%s" is found by "%s": %s', (text, query, expected) => {
  expect(searchFilter(text, query)).toBe(expected);
});

test('overlapping matches become one, touching ones stay two', () => {
  // Given out of order. Once sorted, 1 to 2 lies inside 0 to 3, which 2 to 6 then stretches to 6;
  // the last range starts exactly at that end and so stays separate.
  const matches = [
    { start: 6, end: 8 },
    { start: 0, end: 3 },
    { start: 1, end: 2 },
    { start: 2, end: 6 },
  ];
  expect(condenseMatches(matches)).toEqual([
    { start: 0, end: 6 },
    { start: 6, end: 8 },
  ]);
});
