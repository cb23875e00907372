import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { dayCode } from './day-code.ts';

const secrets = { accessCodeConstant: 'Abcd1234', accessCodeDigits: '987654' };
const md5 = (text: string) => createHash('md5').update(text).digest('hex');

test.each([
  [new Date(2026, 0, 5, 0, 0, 1), '20260105'],
  [new Date(2026, 11, 31, 23, 59, 59), '20261231'],
])('the code of %s is that of its local day', (moment, day) => {
  const digits = Array.from(
    md5(md5('Abcd1234') + md5(day)).slice(0, 8),
    (digit) => '0123456789987654'[parseInt(digit, 16)],
  );
  expect(dayCode(moment, secrets)).toBe(digits.join(''));
});

test('a clock that is far off has no code', () => {
  expect(dayCode(new Date(12_026, 0, 5), secrets)).toBeUndefined();
});
