import { expect, test } from 'vitest';
import { path } from './path.ts';
import { pictureAddress } from './picture-address.ts';
import { service } from './state.ts';

test.each([
  ['https://svc.test/p.png', 'https://svc.test/p.png?access_token=T'],
  ['https://pages.test/p.png?size=2', 'https://pages.test/p.png?size=2&access_token=T'],
  ['https://svc.test.evil.test/p.png', 'https://svc.test.evil.test/p.png'],
  ['http://svc.test/p.png', 'http://svc.test/p.png'],
  ['javascript:alert(1)', ''],
  ['', ''],
])('the picture %s is fetched from "%s"', (address, source) => {
  Object.assign(service, { apiBase: 'https://svc.test/api/', serverBase: 'https://pages.test/', token: 'T' });
  expect(pictureAddress(address)).toBe(source);
});

test('an id is one segment of a path, or is refused', () => {
  expect(path`channels/${'a/../b?c'}/users`).toBe('channels/a%2F..%2Fb%3Fc/users');
  for (const id of ['.', '..', '']) expect(() => path`channels/${id}`).toThrow('is no id');
});
