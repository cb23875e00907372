import { expect, test } from 'vitest';
import { nativePart } from './native.fixture.ts';
import { notices } from './notices.ts';

test.each<[string | number, number]>([
  ['abc', 96354],
  ['', 0],
  ['vm2002', -814526473],
  // Known for having the lowest of all hashes.
  ['polygenelubricants', -2],
  [42, 42],
  [2147483646, 0],
  [-2147483647, -1],
])('the notice %j has the number %i', (id, number) => {
  const calls = nativePart();
  notices.clearNotification('chat', id);
  expect(calls).toEqual([['clearNotification', 'chat', number]]);
});

test('a notice has all its options, whatever the caller gave', () => {
  const calls = nativePart();
  notices.setNotification('voicemail', 7, 'Anna', 'Hello', { isWarning: 1, convId: 'a-1', uri: undefined });
  const [, type, id, title, text, options] = calls[0]!;
  expect([type, id, title, text]).toEqual(['voicemail', 7, 'Anna', 'Hello']);
  expect(JSON.parse(options as string)).toEqual({
    convId: 'a-1',
    isPSP: false,
    isWarning: true,
    allowForeground: false,
    maxPriority: false,
    uri: '',
    conversationId: '',
    pspCallId: '',
  });
});
