import { expect, test } from 'vitest';
import { refusalOf } from './checks.ts';

const gif = { name: 'a.gif', size: 10_000_000, type: 'image/gif' };
const others = Array.from({ length: 10 }, (_, size) => ({ ...gif, size }));

test.each([
  [undefined, gif, [], { allowedFileTypes: ['image/.*'] }],
  ['tooLarge', { ...gif, size: 10_000_001 }, [], {}],
  ['empty', { ...gif, size: 0 }, [], {}],
  ['twice', gif, [gif], {}],
  ['tooMany', gif, others, {}],
  ['type', { ...gif, type: '' }, [], { allowedFileTypes: ['image/.*'] }],
  ['type', gif, [], { allowedFileTypes: ['image/.*'], blockedFileTypes: ['gif'] }],
  ['type', gif, [], { blockedFileTypes: ['('] }],
])('the refusal %s (%#)', (refusal, file, pending, config) => {
  expect(refusalOf(file, pending, config)).toBe(refusal);
});
