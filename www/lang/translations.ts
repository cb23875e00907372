import { texts as de } from './de.ts';
import { texts as es } from './es.ts';
import { texts as fr } from './fr.ts';
import { texts as ru } from './ru.ts';
import type { Translation } from './translation.ts';
import { texts as zh } from './zh.ts';

/** Every supported language but English, by the app's code for it. */
export const translations: Record<string, Translation> = {
  de,
  es,
  fr,
  ru,
  zh,
};
