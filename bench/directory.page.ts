import { ContactCache } from '../www/app/store/contacts/cache.ts';
import type { ContactFull } from '../www/app/store/contacts/types.ts';

const directory = new ContactCache('contactsmodel');

function timed(work: () => unknown): number {
  const start = performance.now();
  work();
  return performance.now() - start;
}

function median(times: readonly number[]): number {
  return times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)]!;
}

export const stage = {
  /** Adds people, and gives their number. */
  fill(records: string): number {
    directory.updateMulti(JSON.parse(records) as ContactFull[]);
    directory.sort();
    return directory.query('').length;
  },

  /** The time for each text's answer, in ms. */
  answer: (texts: readonly string[]): number[] =>
    texts.map((text) => median(Array.from({ length: 15 }, () => timed(() => directory.query(text))))),

  /** The time for the first keystroke after the server has sent some people again, in ms. */
  answerAfter(records: string, text: string): number {
    const times = Array.from({ length: 15 }, () => {
      directory.updateMulti(JSON.parse(records) as ContactFull[]);
      return timed(() => directory.query(text));
    });
    return median(times);
  },
};

Object.assign(globalThis, { stage });
