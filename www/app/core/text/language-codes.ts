import { kivo } from '../kivo.ts';
import { LOG } from '../log.ts';

export function reverseString(text: string): string {
  return [...text].reverse().join('');
}

/** The regions of each language; the first is the usual one. */
export type LanguageRegions = Readonly<Record<string, readonly string[]>>;

/** The device's language as the table's users write it, such as "fr-CA". */
export function getLangCode(languages: LanguageRegions, webForm = false): string {
  const code = languageCode(kivo.platformData?.LL || 'en', languages, webForm);
  LOG.d('utils', `language Code for selected language: ${code}`);
  return code;
}

/**
 * The code of a language and region. In the web form, Norwegian has one code and unlisted languages become
 * English; otherwise they stay as they are.
 */
export function languageCode(tag: string, languages: LanguageRegions, webForm: boolean): string {
  const parts = tag.split(tag.includes('-') ? '-' : '_');
  if (parts.length > 2) return tag;
  const language = webForm && parts[0] === 'nb' ? 'nn' : parts[0]!;
  const regions = Object.hasOwn(languages, language) ? languages[language]! : [];
  if (!regions.length) return webForm ? 'en-us' : tag;
  const region = parts[1]?.toUpperCase() ?? '';
  return `${language}-${regions.includes(region) ? region : regions[0]!.toUpperCase()}`;
}
