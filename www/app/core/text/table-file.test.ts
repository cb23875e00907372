/*
 * Feeds table files to `readTable` and checks the texts that come out or the error that is thrown.
 * One helper wraps entries in a complete table, the other reads that and hands back only its `S`
 * record. Cases about the frame itself pass a whole file instead.
 */
import { expect, test } from 'vitest';
import { en } from '../../../lang/en.ts';
import { readTable } from './table-file.ts';

const lists = `Alphabet: ['A'], DaysAbbrev: ['S'], DaysFull: ['Sunday'], DaysShort: ['Sun'],
  MonthsFull: ['January'], MonthsShort: ["Jan",
    "Feb"], ShortAlphabet: ['A']`;
const tableOf = (entries: string) => `// Generated\nLocale = {\n S: {\n${entries}\n},\n${lists}\n}\n`;
const read = (entries: string) => readTable(tableOf(entries)).S as Record<string, string>;

test('names may stand in quotes, and all of a table arrives', () => {
  expect(readTable(`Locale = ${JSON.stringify(en)};`)).toEqual(en);
});

// With `String.raw` the backslashes reach the reader, which has to turn the escapes into
// characters itself.
test.each([
  ['double quotes', String.raw`Key: "It\'s \"here\""`, `It's "here"`],
  ['single quotes', `Key: 'He said "no"'`, 'He said "no"'],
  ['backquotes hold both', 'Key: `It\'s "here"`', `It's "here"`],
  ['nothing in backquotes is run', 'Key: `${alert(1)}`', '${alert(1)}'],
  ['escapes', String.raw`Key: 'a\nb\u00A0c\\nd'`, 'a\nb\u00a0c\\nd'],
  ['blanks belong to the text', `Key : ' of // them '`, ' of // them '],
  ['joined pieces', `Key: 'one\\n' +\n  "two" + \`three\``, 'one\ntwothree'],
  ['a comma and a comment after the last entry', `Key: 'x', // 2024\n// end`, 'x'],
])('%s', (_name, entry, text) => {
  expect(read(entry)).toEqual({ Key: text });
});

test('keys that differ only in case are two, and no key finds anything but a text', () => {
  const texts = read(`On: 'on',\nON: 'ON'`);
  expect([texts.On, texts.ON, texts.constructor]).toEqual(['on', 'ON', undefined]);
});

test.each([
  ['a text without its end', `One: 'x',\nTwo: 'y,\nThree: 'z'`, 'line 5: a quoted text'],
  ['a missing comma', `One: 'x'\nTwo: 'y'`, 'line 5: "}"'],
  ['a value that is no text', `One: alert(1)`, 'line 4: a quoted text'],
])('names the line of %s', (_name, entries, message) => {
  expect(() => read(entries)).toThrow(message);
});

// The cut takes 20 characters and leaves `Sho` of the last list's name. The reader then misses the
// colon just where the file ends, so the error has nothing to quote.
test.each([
  ['another page', '<!doctype html><title>Not found</title>', '"Locale"'],
  ['code behind the table', `${tableOf(`Key: 'x'`)}alert(1)`, 'the end'],
  ['a table cut short', tableOf(`Key: 'x'`).slice(0, -20), 'expected before ""'],
  ['a missing list', `Locale = { S: { Key: 'x' } }`, 'Alphabet'],
])('refuses %s', (_name, file, message) => {
  expect(() => readTable(file)).toThrow(message);
});
