/*
 * Checks the extension and type read from names, including those with several dots, a last dot or
 * none.
 */
import { expect, test } from 'vitest';
import { getExtFromFileName, getFileTypeFromName } from './file-types.ts';

// The name that ends in "constructor" guards against finding a type among an object's inherited
// members.
test.each([
  ['Photo.JPG', 'jpg', 'image'],
  ['talk.pptx', 'pptx', 'powerpoint'],
  ['clip.webm', 'webm', 'web-audio'],
  ['archive.tar.gz', 'gz', 'data'],
  ['a.constructor', 'constructor', 'data'],
  ['ends.', '', 'data'],
  ['pdf', null, 'data'],
])('%s', (name, extension, type) => {
  expect([getExtFromFileName(name), getFileTypeFromName(name)]).toEqual([extension, type]);
});
