import { expect, test } from 'vitest';
import { takeLink } from './link.ts';

test.each([
  ['', '', ''],
  ['?x=1&open=', '', '?x=1'],
  ['?open=tel:+49%20111&x=%26', 'tel:+49 111', '?x=%26'],
  ['?open=callto:100%', 'callto:100%', ''],
  ['?state=b%3D&x=1&code=a%26', '//?code=a%26&state=b%3D', '?x=1'],
  // Neither of these is a successful sign-in.
  ['?state=b&error=access_denied', '', '?state=b&error=access_denied'],
  ['?barcode=7', '', '?barcode=7'],
])('%s', (query, link, rest) => {
  expect(takeLink(query)).toEqual({ link, rest });
});
