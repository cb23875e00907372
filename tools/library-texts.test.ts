import { flattenObject } from 'es-toolkit';
import { expect, test } from 'vitest';
import { english, sources, textsOf } from './library-texts.ts';

/** The parameters and tags of each text. The elements need the same ones in every language. */
const frames = (texts: object) =>
  Object.fromEntries(
    Object.entries<string>(flattenObject(texts)).map(([key, text]) => [
      key,
      { marks: text.match(/\{\{.*?\}\}|<\/?\w+>/g)?.sort() ?? [], empty: !text.trim() },
    ]),
  );

test.each(sources)('the libraries’ texts in %s have the English keys and parameters', (source) => {
  expect(frames(textsOf(source))).toEqual(frames(english));
});
