import { expect, test } from 'vitest';
import { readTable } from '../www/app/core/text/table-file.ts';
import { en } from '../www/lang/en.ts';
import { overEnglish, referenceFile, translationFile } from './tables.ts';

const texts = {
  Call: `"{0}" n'est pas \`là\``,
  Chat: 'a\\nb ${c}',
  Close: 'eins\n\nzwei\n',
  Hide: '\u00a0\u200f→ ',
};

test('a language is laid over English, in the English order', () => {
  const table = overEnglish({ S: { Zoom: 'Zoomen', About: 'Info' }, lists: { DaysShort: ['So'] } });
  expect([table.S.About, table.S.Accept, table.S.Zoom]).toEqual(['Info', en.S.Accept, 'Zoomen']);
  expect([table.DaysShort, table.DaysFull]).toEqual([['So'], en.DaysFull]);
  expect(Object.keys(table.S)).toEqual(Object.keys(en.S));
});

test.each([
  ['English', (table: typeof en) => referenceFile(table, new Date())],
  ['translated', translationFile],
])('whatever a text holds, it comes back from the %s file', (_name, file) => {
  const table = { ...en, S: { ...en.S, ...texts } };
  expect(readTable(file(table))).toEqual(table);
});

test('the English file says when it was created and marks its last common key', () => {
  const file = referenceFile(en, new Date('2026-05-04T03:02:01Z'));
  expect(file).toMatch(
    /^\/\/-+\n\/\/ .* 2026-05-04 at 03:02:01\n\/\/-+\n\/\/ Language en\n\nLocale = \{\n\tS: \{\n/,
  );
  expect(file).toContain('\n\t\tZZZZ: "0",\n\t\t// 2026-05-04\n\t\tForgotCurrentPassword: "');
  expect(file).toContain(`\n\t\tWalkthroughs: "What\\'s New",\n`);
  expect(file).toMatch(/,\n\t\},\n\tAlphabet: \["A", .*"Z"\],\n/);
});

test('other files part long texts after their line breaks, and write quotes as they are', () => {
  const file = translationFile(en);
  expect(file).toContain(
    "\n    ClientUpdateVersion: 'Current version: {0}\\n\\n' +\n      'New version: {1}',\n",
  );
  expect(file).toContain(`\n    Walkthroughs: "What's New",\n`);
});
