import { expect, test } from 'vitest';
import { languageCode, type LanguageRegions } from './language-codes.ts';

const languages: LanguageRegions = { en: ['US', 'GB'], fr: ['FR', 'CA'], de: ['DE'], nn: ['NO'] };

test.each([
  { tag: 'fr-CA', code: 'fr-CA' },
  { tag: 'fr_ca', code: 'fr-CA' },
  { tag: 'fr-BE', code: 'fr-FR' },
  { tag: 'de', code: 'de-DE' },
  { tag: 'nb-NO', code: 'nb-NO', webForm: 'nn-NO' },
  { tag: 'ja-JP', code: 'ja-JP', webForm: 'en-us' },
  { tag: 'constructor', code: 'constructor', webForm: 'en-us' },
  { tag: 'zh-Hant-TW', code: 'zh-Hant-TW' },
])('a device set to $tag speaks $code', ({ tag, code, webForm = code }) => {
  expect(languageCode(tag, languages, false)).toBe(code);
  expect(languageCode(tag, languages, true)).toBe(webForm);
});
