import { expect, test } from 'vitest';
import { encodedOnce } from './contents.ts';
import { withToken } from './davava-nodes.ts';

test.each([
  ['a.test/two words', 'a.test/two%20words'],
  ['a.test/?next=%2Fhome', 'a.test/?next=%2Fhome'],
  ['a.test/100%', 'a.test/100%25'],
])('the link %s opens as %s', (address, opened) => {
  expect(encodedOnce(address)).toBe(opened);
});

test.each([
  ['https://svc.test/p.png', 'https://svc.test/p.png?access_token=T'],
  ['https://svc.test.evil.test/p.png', 'https://svc.test.evil.test/p.png'],
  ['javascript:alert(1)', ''],
  ['', ''],
])('the picture %s is fetched from "%s"', (address, source) => {
  expect(withToken(address, 'https://svc.test/api', 'T')).toBe(source);
});
