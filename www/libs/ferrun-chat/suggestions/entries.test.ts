import { expect, test } from 'vitest';
import type { Message } from '../records/message.ts';
import { entryOf, merged } from './entries.ts';

/** "b2" is of the second day, and later than "a2"; "!" marks it archived. */
function entry(word: string) {
  const createdOn = new Date(2020, 2, Number(word[1]), 8, word.charCodeAt(0)).toISOString();
  return entryOf({
    messageId: word.slice(0, 2),
    createdOn,
    body: '{}',
    tag: word[2] && 'Archived',
  } as Message);
}

test.each([
  ['an older page takes the day line over', 'b1 a2', 'a1', '|a1 b1 |a2'],
  ['a page comes newest first', '', 'a3 b2 a2', '|a2 b2 |a3'],
  ['what is held stays as it is, and once', 'a1 b1', 'b1! c1 c1', '|a1 b1 c1'],
  ['an archived one has no day line', 'a1! b1', 'a2!', 'a1! |b1 a2!'],
])('%s', (_, held, more, expected) => {
  const entriesOf = (words: string) => words.split(' ').filter(Boolean).map(entry);
  const words = merged(merged([], entriesOf(held)), entriesOf(more)).map(
    ({ isStartOfDay, messageId, archived }) => `${isStartOfDay ? '|' : ''}${messageId}${archived ? '!' : ''}`,
  );
  expect(words.join(' ')).toBe(expected);
});
