import { expect, test } from 'vitest';
import { locales } from '../../start/record.ts';
import { chooseLanguage } from './language.ts';

test.each([
  ['es MX', 'es_mx'],
  ['es AR', 'es_mx'],
  ['es 419', 'es_mx'],
  ['es ES', 'es'],
  ['gl ES', 'es'],
  ['nb NO', 'no'],
  ['nn', 'no'],
  ['gsw CH', 'de'],
  ['de CH', 'de'],
  ['zh TW', 'zh_tw'],
  ['zh_hant_tw', 'zh_tw'],
  ['zh-Hant-TW TW', 'zh_tw'],
  ['de-DE', 'de'],
  ['zh HK', 'zh'],
  ['pt_BR PT', 'pt_br'],
  ['PT pt', 'pt'],
  ['fr CA', 'fr_ca'],
  ['fr BE', 'fr'],
  ['ja JP', 'en'],
  ['', 'en'],
])('a device that says "%s" reads %s', (device, code) => {
  expect(chooseLanguage(device.split(' '), locales)).toBe(code);
});
