/**
 * By a tag's first two letters, the language of its translations, followed by the tags that have texts of their own.
 */
const languages = new Map(
  Object.entries({
    da: ['da'],
    de: ['de-DE'],
    en: ['en'],
    es: ['es-ES', 'es-CL', 'es-MX'],
    fi: ['fi'],
    fr: ['fr-FR', 'fr-CA'],
    it: ['it-IT'],
    nb: ['nb-NO'],
    nl: ['nl'],
    no: ['no'],
    pl: ['pl'],
    pt: ['pt-PT', 'pt-BR'],
    ru: ['ru-RU'],
    sv: ['sv-SE'],
    zh: ['zh', 'zh-CN', 'zh-TW'],
    cy: ['cy-GB'],
  }),
);

export function mapLocale(locale: string): { language: string; dateLocale: string } {
  const prefix = locale.slice(0, 2).toLowerCase();
  const known = languages.get(prefix);
  if (!known) return { language: locale, dateLocale: 'en' };
  return {
    language: known.includes(locale) ? locale : known[0]!,
    dateLocale: prefix === 'no' ? 'nb-NO' : locale,
  };
}
