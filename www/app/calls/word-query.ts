import { comparable } from '../core/text/comparable.ts';
import { condenseMatches, type Range } from '../core/text/search.ts';
import { ContactQuery } from '../store/contacts/query.ts';

// What searches through calls and through voicemails have in common.

/** A caller is found by a number in any notation, as contacts are. */
export const wordsOf = (text?: string): readonly string[] => new ContactQuery(text).query;

/** The places at which a search marks its words in a text: each word once in each part between blanks. */
export function rangesOf(words: readonly string[], text: string): Range[] {
  const lower = comparable(text);
  const ranges = words.filter(Boolean).flatMap((word) =>
    lower
      .split(' ')
      .filter((part) => part.includes(word))
      .map((part) => lower.indexOf(part) + part.indexOf(word))
      .map((start) => ({ start, end: start + word.length })),
  );
  return condenseMatches(ranges);
}
