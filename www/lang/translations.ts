import type { LocaleTable, TextKey } from '../app/core/locale.ts';

/** What a language says differently from English: texts by key, and whole lists. */
export interface Translation extends Partial<Omit<LocaleTable, 'S'>> {
  S?: Partial<Record<TextKey, string>>;
}

/** Every supported language but English. One without an entry of its own shows English. */
export const translations: Record<string, Translation> = {
  fi: {},
  de: {},
  es: {},
  es_mx: {},
  fr: {},
  fr_ca: {},
  it: {},
  nl: {},
  no: {},
  sv: {},
  zh: {},
  zh_tw: {},
  pt: {},
  pt_br: {},
  da: {},
  pl: {},
  ru: {},
};
