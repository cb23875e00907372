import { Translations } from '../elements/translations.ts';

export const texts = new Translations([{ prefix: './assets/i18n/raybaum/', suffix: '.json' }]);

export const t = (key: string, parameters?: Record<string, unknown>): string => texts.text(key, parameters);

/** The file for each language, by the first two letters of a locale. */
const files = new Map(
  'da de-DE en es-ES fi fr-FR it-IT nb-NO nl no pl pt-PT ru-RU sv-SE zh cy-GB'
    .split(' ')
    .map((file) => [file.slice(0, 2), file]),
);
const regionalFiles = ['es-MX', 'es-CL', 'fr-CA', 'pt-BR', 'zh-CN', 'zh-TW'];

/** Loads the texts for the host's locale, and gives the file's name. */
export function setLocale(locale: string): string {
  const file = regionalFiles.includes(locale)
    ? locale
    : (files.get(locale.slice(0, 2).toLowerCase()) ?? locale);
  void texts.use(file);
  return file;
}
