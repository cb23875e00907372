import { expect, test } from 'vitest';
import { compareChannelLists, countUnread } from './compare.ts';
import { readChannels, type Binder } from './record.ts';

const feed = (published: number, by: string) => ({ published, actor: { unique_id: by } });

function list(...binders: (Partial<Binder> & { category?: number })[]) {
  const usual = { id: 'a', name: 'A', status: 'BOARD_MEMBER', updated_time: 1, last_feed: feed(1, 'bob') };
  return readChannels(
    binders.map(({ category, ...binder }) => ({ category, binder: { ...usual, ...binder } })),
  );
}

const news = { updated_time: 2, unread_feeds: 3, last_feed: feed(2, 'bob') };
const invited = { id: 'b', status: 'BOARD_INVITED' };

test.each([
  ['nothing', list({}), list({}), { isChanged: false }],
  ['the first list', undefined, list(news, invited), { badge: 2 }],
  ['a colleague’s post', list({}), list(news), { badge: 1, notices: ['activity a'] }],
  ['the user’s own', list({}), list({ ...news, last_feed: feed(2, 'me') }), { badge: 1 }],
  ['a post that is read', list({}), list({ ...news, unread_feeds: 0 }), {}],
  ['a post in an invitation', list(invited), list({ ...news, ...invited }), { badge: 1 }],
  ['an invitation', list({}), list({}, invited), { badge: 1, notices: ['invitation b'] }],
  ['accepted elsewhere', list(invited), list({ id: 'b' }), {}],
  ['read elsewhere', list({ unread_feeds: 2 }), list({}), {}],
  ['another category', list({}), list({ category: 4 }), {}],
  ['another name', list({}), list({ name: 'B', updated_time: 2 }), { updated: ['a'] }],
  ['one gone', list({}, { id: 'b' }), list({}), {}],
  ['one for another', list({}), list({ id: 'b' }), {}],
])('what has changed: %s', (_, current, fetched, expected) => {
  const { isChanged, updated, notices, channels } = compareChannelLists(current, fetched, 'me');
  expect({
    isChanged,
    updated,
    badge: countUnread(channels),
    notices: notices.map(({ kind, channel }) => `${kind} ${channel.binder.id}`),
  }).toEqual({ isChanged: true, updated: [], badge: 0, notices: [], ...expected });
});

test('a channel that stays as it is keeps its record', () => {
  const current = list({}, { id: 'b' });
  const { channels } = compareChannelLists(current, list(news, { id: 'b' }), 'me');
  expect(channels.map((channel) => current.includes(channel))).toEqual([false, true]);
});

test('what is no channel is left out, and what is missing in one is empty', () => {
  expect(readChannels('none')).toEqual([]);
  expect(readChannels([null, {}, { binder: { id: 7, users: [null, {}] } }])).toEqual([
    {
      category: 0,
      binder: { id: '7', name: '', status: 'BOARD_MEMBER', unread_feeds: 0, updated_time: 0, users: [] },
    },
  ]);
});
