import { expect, test } from 'vitest';
import { objectionTo } from './app-rules.ts';

const unfit = 'ERROR_PASSWORD_REQUIREMENTS';

test.each([
  [{ current: 'other', stored: 'old' }, 'IncorrectCurrValMsg'],
  [{ current: 'other', stored: '' }, undefined],
  [{ password: 'old' }, 'NewValSameAsOld'],
  [{ password: 'x' }, undefined],
  [{ password: 'x'.repeat(21), minimum: 6 }, unfit],
  [{ password: 'x'.repeat(21), minimum: 10 }, undefined],
  [{ password: 'abcdefg', minimum: 7 }, undefined],
  [{ password: 'abcdefgh', minimum: 8 }, unfit],
  [{ password: 'Abcdéf1!', minimum: 8 }, undefined],
  [{ password: 'Abcdef1!#', minimum: 8 }, unfit],
])('%o: %s', (entries, objection) => {
  expect(objectionTo({ current: 'old', password: 'new', ...entries })).toBe(objection);
});
