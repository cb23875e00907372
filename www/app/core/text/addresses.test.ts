import { describe, expect, test } from 'vitest';
import {
  isPhoneNumber,
  isValidUrlEntry,
  isValidWebUrl,
  noTrailingSlashUrl,
  parseUrlParameters,
  urlEncode,
  validateEmail,
  webAddress,
} from './addresses.ts';

test.each([
  ['HTTPS://Shop.com/A', 'https://Shop.com/A'],
  ['shop.com', 'http://shop.com'],
  ['javascript:alert(1)', 'http://javascript:alert(1)'],
])('%s opens as %s', (typed, opened) => {
  expect(webAddress(typed)).toBe(opened);
});

test.each([
  ['https://app/?code=ab==&state=', { code: 'ab', state: '' }],
  ['https://app/?a%20b=c%3Dd&flag&=x', { 'a b': 'c=d' }],
  ['https://app/?discount=100%', { discount: '100%' }],
  ['https://app/', {}],
])('the query of %s', (address, parameters) => {
  expect(parseUrlParameters(address)).toEqual(parameters);
});

test('a query can’t reach the prototype', () => {
  expect(Object.getPrototypeOf(parseUrlParameters('?__proto__=x'))).toBe(Object.prototype);
});

test('a form field writes blanks as "+" and escapes the marks that addresses allow', () => {
  expect(urlEncode("Hi you! (~*')")).toBe('Hi+you%21+%28%7E%2A%27%29');
});

test('slashes at the end go, others stay', () => {
  expect(noTrailingSlashUrl('https://shop.com/a//')).toBe('https://shop.com/a');
});

describe('a complete web address', () => {
  test.each([
    'http://localhost:8080',
    'https://shop.com',
    'https://user:pass@shop.com:443/a/b.html?q=a/b&c=%20#part',
    'http://192.168.0.254/',
    'http://müller-bau.example.org/',
  ])('%s', (address) => expect(isValidWebUrl(address)).toBe(true));

  test.each([
    'shop.com',
    'ftp://shop.com',
    'http://shop',
    'http://256.1.1.1',
    'http://shop.com?q=1',
    'http://shop.com/a b',
    'http://shop.com/%zz',
    'see http://shop.com',
  ])('not %s', (address) => expect(isValidWebUrl(address)).toBe(false));

  test('a long wrong one is refused at once', () => {
    // Measured in processor time: on a busy machine, other processes don't count.
    const start = process.cpuUsage();
    expect(isValidWebUrl(`http://${'a.'.repeat(20_000)}!`)).toBe(false);
    expect(validateEmail(`${'a.'.repeat(20_000)}@`)).toBe(false);
    expect(process.cpuUsage(start).user / 1000).toBeLessThan(500);
  });
});

test.each([
  ['shop.com', true],
  ['HTTPS://shop.com', true],
  ['https://', false],
  ['ftp://shop.com', false],
])('the entry %s may be kept: %s', (entry, expected) => {
  expect(isValidUrlEntry(entry)).toBe(expected);
});

test.each([
  ['anna.berg@mail.shop.com', true],
  ['"anna berg"@shop.com', true],
  ['ANNA@SHOP.COM', true],
  ['anna@shop.c', false],
  ['anna@shop', false],
  ['anna..berg@shop.com', false],
  ['anna berg@shop.com', false],
  ['anna@berg@shop.com', false],
])('%s is an e-mail address: %s', (text, expected) => {
  expect(validateEmail(text)).toBe(expected);
});

test.each([
  ['+49 (0)30 12.34-56/7', true],
  ['*21#,p42', true],
  ['\u202a+49\u00a030\u202f12\u201134\u201356\u202c', true],
  ['12x', false],
  ['', false],
  ['  ', false],
])('"%s" can be dialled: %s', (text, expected) => {
  expect(isPhoneNumber(text)).toBe(expected);
});
