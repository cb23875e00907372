import { expect, test } from 'vitest';
import { shortText } from './long-text.ts';

const fill = 'a'.repeat(998);

test.each([
  ['a name, however long', 'Wolfeschlegelstein hausen '.repeat(30), 'Wolfeschlegelstein hausen '.repeat(30)],
  ['letters without end', 'a'.repeat(40_000), `${fill}aa…`],
  ['a family at the end', `${fill}👩‍👩‍👧‍👦 and more`, `${fill}…`],
  ['an accent at the end', `${fill}ae\u0301e\u0301`, `${fill}a…`],
  ['accents without end', `a${'\u0301'.repeat(40_000)}`, `a${'\u0301'.repeat(20)}…`],
  ['a family without end', '👩\u200d'.repeat(20_000), `${'👩\u200d'.repeat(333)}…`],
])('what shows in short of %s', (_what, text, shown) => {
  expect(shortText(text)).toBe(shown);
});
