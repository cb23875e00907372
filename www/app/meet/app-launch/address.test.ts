import { expect, test } from 'vitest';
import { launchAddress, redirectAddress, staysBelow, type LaunchRequest, type Proof } from './address.ts';

const base = 'https://meet.test/app/';
const byCode: Proof = { signsInAtCloud: true, code: 'C+1' };
const byUser: Proof = { signsInAtCloud: false, user: { userId: 'u1', accountId: 'a1' } };

test.each<[LaunchRequest, Proof, string]>([
  [{ type: 'home' }, byCode, 'launch?state=launchType%253Dhome&code=C%2B1'],
  [{ type: 'home' }, byUser, 'launch?launchType=home&loginId=u1&accountId=a1'],
  [
    { type: 'scheduled', conversationId: 'c1&code=x', invitePrompt: false },
    { signsInAtCloud: true },
    'launch?launchType=scheduled&parentConversationId=c1%26code%3Dx',
  ],
  [
    { type: 'screenshare', participantsGuid: 'g1,g2', participantsEmail: 'a+b@x.test', invitePrompt: true },
    byCode,
    'launch?launchType=screenshare&participants=g1,g2&emailAddresses=a%2Bb@x.test&code=C%2B1&invitePrompt=true',
  ],
  [{ joinLink: 'join/7' }, byCode, 'join/7?code=C%2B1'],
  [{ joinLink: 'join/7?pin=1#top' }, byCode, 'join/7?pin=1&code=C%2B1#top'],
  [{ joinLink: 'join#room?7' }, byCode, 'join?code=C%2B1#room?7'],
  [{ joinLink: 'join/7' }, byUser, 'join/7'],
])('%j leads to its address', (request, proof, rest) => {
  expect(launchAddress(base, request, proof)).toBe(base + rest);
});

test('a link may not lead away from the app', () => {
  const links = [
    'join/7?x=//y',
    '../other',
    '%2e%2e/other',
    '//evil.test/',
    'https://evil.test/',
    'https://',
  ];
  expect(links.filter((link) => staysBelow(base, link))).toEqual(['join/7?x=//y']);
});

test('a code holds at the page that the request leads to', () => {
  const requests: LaunchRequest[] = [
    { type: 'adhoc' },
    { joinLink: 'join/7' },
    { url: 'https://x.test/a?b?c' },
  ];
  expect(requests.map((request) => redirectAddress(base, request))).toEqual([
    `${base}launch`,
    base,
    'https://x.test/a?b',
  ]);
});
