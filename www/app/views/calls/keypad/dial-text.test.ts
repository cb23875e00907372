import { expect, test } from 'vitest';
import { afterDialIn, deleteBack, insert, moveCaret, replaceHeld, type DialText } from './dial-text.ts';

/** "|" stands for the caret. */
test.each<[string, string, string, (field: DialText) => DialText]>([
  ['12|3', 'pasting', '1245|3', (field) => insert(field, '45')],
  ['12|3', 'deleting', '1|3', deleteBack],
  ['|123', 'deleting', '|123', deleteBack],
  ['0|49', 'holding 0', '+|49', (field) => replaceHeld(field, '0', '+')],
  ['5|0', 'holding 0', '5+|0', (field) => replaceHeld(field, '0', '+')],
  ['|1', 'moving left', '|1', (field) => moveCaret(field, -1)],
  ['|12', 'moving to the end', '12|', (field) => moveCaret(field, Infinity)],
])('%s after %s is %s', (before, _what, after, edit) => {
  const { text, caret } = edit({ text: before.replace('|', ''), caret: before.indexOf('|') });
  expect(`${text.slice(0, caret)}|${text.slice(caret)}`).toBe(after);
});

test.each([
  ['4711#*6', '4711#', '*6'],
  ['4711#', '4711#', ''],
  ['123', '4711#', '123'],
  ['123', '', '123'],
])("of the digits %s, with a meeting's %s, the keypad shows '%s'", (digits, dialIn, shown) => {
  expect(afterDialIn(digits, dialIn)).toBe(shown);
});
