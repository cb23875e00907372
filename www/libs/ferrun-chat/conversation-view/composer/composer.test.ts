import { expect, test } from 'vitest';
import { argumentsOf, parametersOf } from './arguments.ts';
import { fittingPart } from './limits.ts';

const remind = {
  commandId: 'remind',
  accountId: 'a1',
  parameters: [
    { parameterId: 'conversationId' },
    { parameterId: 'when' },
    { parameterId: 'who', required: true },
  ],
};

test.each([
  ['/remind @u1  tomorrow and more', { who: 'u1', when: 'tomorrow' }],
  ['/remind me "at half past"', { who: 'me', when: 'at half past' }],
  ['/remind "me" " say \\"hi\\" now"', { who: 'me', when: ' say "hi" now' }],
  ['/remind me "never closed', { who: 'me' }],
  ['/remind me\ntomorrow', { who: 'me' }],
  ['/remind', {}],
])('the arguments of %j', (text, expected) => {
  expect(argumentsOf(text, parametersOf(remind, 'c1'))).toEqual({ conversationId: 'c1', ...expected });
});

test.each([
  ['what is selected makes room', 'abcdef', { text: '12345678', selected: '12' }, 'abcd'],
  ['a character is not split', 'a👍🏽', { text: '1234567' }, 'a'],
  [
    'a reply counts escapes',
    '"ab"',
    { text: 'x'.repeat(759), isReply: true, maxInputCharacters: 9000 },
    '"ab',
  ],
  ['a text beyond the limit takes nothing', 'a', { text: 'x'.repeat(12) }, ''],
])('%s', (_, addition, filling, expected) => {
  expect(fittingPart(addition, { selected: '', maxInputCharacters: 10, isReply: false, ...filling })).toBe(
    expected,
  );
});
