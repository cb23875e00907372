import { expect, test } from 'vitest';
import { encodedOnce } from './contents.ts';

test.each([
  ['a.test/two words', 'a.test/two%20words'],
  ['a.test/?next=%2Fhome', 'a.test/?next=%2Fhome'],
  ['a.test/100%', 'a.test/100%25'],
])('the link %s opens as %s', (address, opened) => {
  expect(encodedOnce(address)).toBe(opened);
});
