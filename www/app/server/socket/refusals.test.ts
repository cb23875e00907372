import { expect, test } from 'vitest';
import { reactionTo } from './refusals.ts';

const words = (refusal: Parameters<typeof reactionTo>[0]) =>
  Object.entries(reactionTo(refusal))
    .filter(([, does]) => does)
    .map(([word]) => word)
    .join(' ');

test.each([
  ['AUTHENTICATION_FAILED', {}, 'stops tells announces'],
  ['ACCOUNT_INACTIVE', {}, 'stops tells announces'],
  ['PRIMARY_EMAIL_CHANGED', {}, 'tells announces'],
  ['SERVER_BUSY', {}, 'tells announces'],
  ['PRIMARY_EMAIL_CHANGED', { isCloud: true }, 'stops tells announces'],
  ['AUTHENTICATION_FAILED', { isCloud: true, reason: 'The sign-in service is down' }, 'announces'],
  ['AUTHENTICATION_FAILED', { isCloud: true, isFresh: true }, 'tells'],
  ['AUTHENTICATION_FAILED', { isCloud: true }, 'stops announces renews'],
])('%s with %o: %s', (code, situation, expected) => {
  expect(words({ code, reason: undefined, isCloud: false, isFresh: false, ...situation })).toBe(expected);
});
