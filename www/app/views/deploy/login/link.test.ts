import { expect, test } from 'vitest';
import { readLoginLink, withoutSecrets } from './link.ts';

test.each([
  ['?user=ann&ent=t1', { user: 'ann', enterprise: 't1', offersReset: true }],
  ['?uname=a+b%40uc.test', { user: 'a b@uc.test', offersReset: true }],
  ['?user=ann&email=bob%40uc.test', { user: 'bob@uc.test', email: 'bob@uc.test', offersReset: false }],
  ['?user=ann;pw=a%3Db=c%26d?pwreset=1', { user: 'ann', password: 'a=b=c&d', resets: true }],
  ['?user=100%&token=abc&features=acd,x', { user: '100%', token: 'abc', features: ['acd', 'x'] }],
  ['', { user: '', password: '', token: '', resets: false, features: [] }],
])('%s', (query, expected) => {
  expect(readLoginLink(query)).toMatchObject(expected);
});

test.each([
  ['?user=ann&pw=secret&lang=de', '?user=ann&lang=de'],
  ['?pw=a;token=b', ''],
  ['?pwreset=1&tokens=2', '?pwreset=1&tokens=2'],
])('%s keeps %s', (query, kept) => {
  expect(withoutSecrets(query)).toBe(kept);
});
