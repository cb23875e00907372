import type { en } from '../../lang/en.ts';

/** The name of a text that screens show. */
export type TextKey = keyof typeof en.S;

/** One language's texts and lists, as its table file holds them. */
export interface LocaleTable {
  S: Record<TextKey, string>;
  Alphabet: readonly string[];
  /** Day lists begin with Sunday, month lists with January. */
  DaysAbbrev: readonly string[];
  DaysFull: readonly string[];
  DaysShort: readonly string[];
  MonthsFull: readonly string[];
  MonthsShort: readonly string[];
  ShortAlphabet: readonly string[];
}

/** The chosen language's table. Empty until the start has loaded it, which comes before any screen. */
export const Locale = {} as LocaleTable;
