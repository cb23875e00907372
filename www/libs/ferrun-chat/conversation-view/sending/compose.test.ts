import { expect, test } from 'vitest';
import { filterText } from '../../helpers/texts.ts';
import { parseMessage, replaceEmojiOnSend } from './compose.ts';

test.each([
  [':)', '🙂'],
  ['a :) :) :) b', 'a 🙂 🙂 🙂 b'],
  [":'( oh -_-", '😢 oh 😑'],
  ['a\n:D\nb', 'a 😃 b'],
  ['a:) http://x :)b', 'a:) http://x :)b'],
])('%j goes out as %j', (typed, sent) => expect(replaceEmojiOnSend(typed)).toBe(sent));

test.each([
  ['fits', 'Yes', 'Short', 'Short'],
  ['is cut at a blank', 'x'.repeat(761), 'word '.repeat(400), `${'word '.repeat(10).trim()}...`],
  [
    'keeps 47 beside any reply, and whole characters',
    'x'.repeat(5000),
    '😀'.repeat(400),
    `${'😀'.repeat(23)}...`,
  ],
  ['counts escapes', 'x'.repeat(5000), '"'.repeat(400), `${'"'.repeat(23)}...`],
])('a cite %s', (_, text, body, cited) => {
  const content = parseMessage(text, { messageId: 'm', createdBy: 'bob', body });
  expect(JSON.parse(content.body)).toEqual({
    cite: { messageId: 'm', createdBy: 'bob', body: cited },
    content: { body: text, contentType: 'text/plain' },
  });
  expect(content.fallbackText).toBe(`"${cited}": ${text}`);
});

test('a cited id can’t rewrite the filter that looks for it', () => {
  expect(decodeURIComponent(filterText("x' or body ne '%27"))).toBe("'x'' or body ne ''%27'");
});
