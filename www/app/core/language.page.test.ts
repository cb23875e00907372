import { beforeEach, expect, test } from 'vitest';
import { en } from '../../lang/en.ts';
import { kivo } from './kivo.ts';
import { installLanguage } from './language.ts';
import { Locale, type TextKey } from './locale.ts';

const english = `Locale = ${JSON.stringify(en)}`;
const german = `Locale = ${JSON.stringify({ ...en, S: { ...en.S, Cancel: 'Abbrechen' } })}`;

beforeEach(() => {
  for (const member of Object.keys(Locale)) delete (Locale as unknown as Record<string, unknown>)[member];
});

test.each([
  ['its own', { 'lang/base.de.locale': german, 'lang/base.en.locale': english }, 'Abbrechen', 'de'],
  ['English when its file is missing', { 'lang/base.en.locale': english }, 'Cancel', 'en'],
  [
    'English when its file is broken',
    { 'lang/base.de.locale': german.slice(0, 200), 'lang/base.en.locale': english },
    'Cancel',
    'en',
  ],
])('a German device reads %s', async (_name, files: Record<string, string>, text, pageLanguage) => {
  await installLanguage(['de', 'AT'], async (path) => files[path] ?? '');
  expect(Locale.S.Cancel).toBe(text);
  expect(document.documentElement.lang).toBe(pageLanguage);
  expect(kivo.appLang).toBe('de');
});

test('without any table a key is its own text, and dates can still be written', async () => {
  const asked: string[] = [];
  await installLanguage(['pt', 'BR'], async (path) => {
    asked.push(path);
    return '';
  });
  expect(asked).toEqual(['lang/base.pt.br.locale', 'lang/base.en.locale']);
  expect(Locale.S['SomeText' as TextKey]).toBe('SomeText');
  expect(Locale.MonthsShort[11]).toBe('12');
});
