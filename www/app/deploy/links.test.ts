import { expect, test } from 'vitest';
import { checkDeployUrl } from './links.ts';

const prefix = 'https://link.dravix.example/authtoken/';

test.each([
  ['the link prefix', `${prefix}Ab-12345`, { authtoken: 'Ab-12345' }],
  ['the prefix in another case', `${prefix.toUpperCase()}Ab-12345`, null],
  ['a short link', `dravix://redirectserver?authtoken=${'1'.repeat(11)}`, null],
  [
    'a code in any case',
    `DRAVIX://RedirectServer?AuthToken=${'Ab'.repeat(6)}`,
    { authtoken: 'Ab'.repeat(6) },
  ],
  [
    'a further parameter',
    `dravix://redirectserver?authtoken=${'1'.repeat(12)}&x=2`,
    { authtoken: '1'.repeat(12) },
  ],
  [
    "another device's token",
    'dravix://edd?deployu=uc.test:8443&token=tmp-1234567890',
    { deployu: 'uc.test:8443', token: 'tmp-1234567890' },
  ],
  ['the token first', 'dravix://edd?token=tmp-1234567890&deployu=uc.test:8443', null],
  ['a path for a host', 'dravix://edd?deployu=uc.test/..%2F&token=tmp-1234567890', null],
  ['a user before the host', 'dravix://edd?deployu=uc.test@evil.test&token=tmp-1234567890', null],
  ['another link', 'https://www.example.org/?deployu=uc.test&token=tmp-1234567890', null],
])('%s', (_, url, link) => expect(checkDeployUrl(url)).toEqual(link));
