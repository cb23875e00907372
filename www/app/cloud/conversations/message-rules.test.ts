import { expect, test } from 'vitest';
import { ACTION_CARD, SYSTEM_MESSAGE } from '../constants.ts';
import { deservesAutoReply, deservesNotice, isUnread, RetryWindow } from './message-rules.ts';
import { isStreamByConvId, readListed, readMessage } from './records.ts';
import { FerrunStreamQuery } from './stream-query.ts';

const at = (hour: number) => `2024-05-01T${hour}:00:00Z`;
const message = (more: object = {}) =>
  readMessage({ createdBy: 'bob', createdOn: at(12), body: 'Hi', ...more });

test.each([
  ['nothing was said', undefined, '', false],
  ['nothing was ever read', message(), '', true],
  ['read before it came', message(), at(11), true],
  ['read up to it', message(), at(12), false],
  ['edited after it was read', message({ modifiedOn: at(14) }), at(13), false],
  ['the user spoke last', message({ createdBy: 'me' }), at(11), false],
])('unread: %s', (_case, last, readUntil, expected) => {
  expect(isUnread(last, readUntil, 'me')).toBe(expected);
});

test.each([
  ['a text to the user alone', {}, false, true, true],
  ['a text to many', {}, true, false, false],
  ['a mention', { body: 'Ask @me' }, true, true, true],
  ['a mention in another form', { body: 'Ask @{ME}' }, true, true, true],
  ['a card', { contentType: ACTION_CARD }, true, true, false],
  ['the platform’s word', { contentType: SYSTEM_MESSAGE, body: '@me' }, true, false, false],
  ['the user’s own', { createdBy: 'me' }, false, false, false],
  ['another auto reply', { body: 'Away' }, false, true, false],
])('notice and auto reply: %s', (_case, more, isOfMany, notice, reply) => {
  expect(deservesNotice(message(more), 'me', isOfMany)).toBe(notice);
  expect(deservesAutoReply(message(more), 'me', isOfMany, 'Away')).toBe(reply);
});

test.each([
  ['five in five minutes', [0, 60, 120, 180, 240], true],
  ['five in a longer time', [0, 100, 200, 301, 400], false],
  ['a success between them', [0, 10, 20, 30, 'success', 40], false],
] as const)('lists are given up: %s', (_case, seconds, isStopped) => {
  const window = new RetryWindow();
  for (const second of seconds) {
    if (second === 'success') window.noteSuccess();
    else window.noteFailure(second * 1000, false);
  }
  const last = Number(seconds.at(-1)) * 1000;
  expect([window.allows(last + 2999), window.allows(last + 3000)]).toEqual([false, !isStopped]);
});

test('records without what they should have are read as far as they go', () => {
  const messages = { _embedded: { items: [null, { body: { no: 'text' } }] } };
  const record = readListed({ conversation: { conversationId: 'c', _embedded: { messages } } });
  expect(record).toMatchObject({
    conversationVisibility: 'VISIBLE',
    _embedded: { participants: { total: NaN } },
  });
  expect(record!._embedded.messages!._embedded.items[0]!.body).toBe('');
  expect([{ conversation: {} }, { conversationId: 'c', hidden: true }].map(readListed)).toEqual([
    undefined,
    undefined,
  ]);
  expect(['a1-b2', 'a1b2', '-ab', 'ab-', 'a/-b', null].filter(isStreamByConvId)).toEqual(['a1-b2']);
});

test('a stream is found by any word', () => {
  const stream = { name: 'Team Sales', highlightSection: [] };
  expect(new FerrunStreamQuery(' sales x ale').matches(stream)).toBe(true);
  expect(stream.highlightSection).toEqual([{ start: 5, end: 10 }]);
  expect(new FerrunStreamQuery('x y').matches(stream)).toBe(false);
});
