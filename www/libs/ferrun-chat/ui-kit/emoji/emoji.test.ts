import { expect, test } from 'vitest';
import { emojiTable } from '../../../../../tools/emoji-table.ts';
import { emoticonBefore } from './emoticons.ts';
import { inTone, unifiedToNative } from './entry.ts';
import { emojiRejex } from './picture.ts';
import { indexed } from './table.ts';
import { asTone, asUsage, countPick } from './usage.ts';

const { categories, index } = indexed(await emojiTable());
const found = (query: string) => index.search(query, 49).map(({ shortName }) => shortName);

test('the table begins with the smileys, names each emoji once, and has whole tones', () => {
  const all = categories.flatMap(({ emojis }) => emojis);
  expect(all.slice(0, 5).map(({ unified }) => unified)).toEqual([
    '1F600',
    '1F603',
    '1F604',
    '1F601',
    '1F606',
  ]);
  expect(new Set(all.map(({ shortName }) => shortName)).size).toBe(all.length);
  expect([0, 3].map((tone) => inTone(index.names.get('v')!, tone))).toEqual(['270C-FE0F', '270C-1F3FD']);
  expect(
    asUsage(all.map(({ unified }) => ({ timesClicked: 1, emojiString: unified })).slice(-3)),
  ).toHaveLength(3);
});

test('a text’s emoji are found whole, and letters, numbers and signs are none', () => {
  const all = categories.flatMap(({ emojis }) =>
    emojis.flatMap((entry) => [0, 1, 5].map((tone) => unifiedToNative(inTone(entry, tone)))),
  );
  expect(all.join(' 1 © ™ ❤ 中 ').match(emojiRejex)).toEqual(all);
  expect('👨‍👩‍👧‍👦🇩🇪🇦🇹👍🏽1️⃣'.match(emojiRejex)).toEqual(['👨‍👩‍👧‍👦', '🇩🇪', '🇦🇹', '👍🏽', '1️⃣']);
});

test.each([
  ['-', ['-1']],
  ['+1', ['+1']],
  ['THUMBS', ['+1', '-1']],
  ['joy', ['joy']],
  ['star-struck', ['star-struck']],
])('%j finds first %j', (query, expected) => {
  expect(found(query).slice(0, expected.length)).toEqual(expected);
});

test('a search takes two words, and separators alone find nothing', () => {
  expect(found('smile face zzzz')).toEqual(found('smile face'));
  expect(found('smile cat')).not.toContain('smile');
  expect([found(' --'), found('zzzzq')]).toEqual([[], []]);
});

test('favourites rise by their count, and in a full list a new one takes the last place', () => {
  const picked = (picks: string[]) => picks.reduce(countPick, []).map(({ emojiString }) => emojiString);
  expect(picked(['a', 'b', 'c', 'c', 'b'])).toEqual(['c', 'b', 'a']);
  expect(picked([...'abcdefghijklmnopqrstuvw']).join('')).toBe('abcdefghijklmnopqrstw');
});

test('what is stored and makes no sense counts as none', () => {
  expect([asTone(9), asTone('3'), asTone(3)]).toEqual([0, 0, 3]);
  expect([asUsage({}), asUsage([null, { timesClicked: 1, emojiString: 'FFFFFFF' }])]).toEqual([[], []]);
});

test.each([
  [':) ', '🙂'],
  ['so\u00a0;) ', '😉'],
  ['🙂:) ', '🙂'],
  ['http:/ ', undefined],
  [':)', undefined],
])('the emoticon that ends %j', (text, emoji) => {
  expect(emoticonBefore(text, text.length)?.emoji).toBe(emoji);
});
