import { createCipheriv, createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { decryptResponse } from './crypto.ts';

const api = 'v1/getTokenAndUrl';
const date = 'Mon, 04 Jan 2027 08:30:17 GMT';

test("opens a real server's answer, whatever the second", () => {
  const sealed =
    'Dw4NDAsKCQgHBgUEAwIBAOehv6EOhJNmutk0/ZpO1OkWh45kyqgmDsw5VMP6Vu4KJKK0VEwmApji8MeSGhts6tHVCR0inyBxzuflCm7gUqE=';
  const answer = { configtoken: 'c-1', url: 'https://127.0.0.13' };
  expect(decryptResponse(sealed, api, date, 'tmp-1', 'n-1')).toEqual(answer);
  const nextMinute = 'Mon, 04 Jan 2027 08:31:00 GMT';
  expect(decryptResponse(sealed, api, nextMinute, 'tmp-1', 'n-1')).toEqual(answer);
  for (const [late, token] of [
    ['Mon, 04 Jan 2027 08:32:00 GMT', 'tmp-1'],
    ['Mon, 4 Jan 2027 08:30:17 GMT', 'tmp-1'],
    [date, 'tmp-2'],
  ] as const) {
    expect(decryptResponse(sealed, api, late, token, 'n-1')).toBeNull();
  }
});

/** The text as it stands, with whatever end the server has given it. */
function seal(text: string): string {
  const key = createHash('sha256').update('v1/getTokenAndUrlMon, 04 Jan 2027 08:30:00 GMTtn').digest();
  const cipher = createCipheriv('aes-256-cbc', key, Buffer.alloc(16)).setAutoPadding(false);
  return Buffer.concat([Buffer.alloc(16), cipher.update(text), cipher.final()]).toString('base64');
}

test.each([
  ['a whole block of padding', `{"a":"12345678"}${'\x10'.repeat(16)}`, { a: '12345678' }],
  ['no padding at all', '{"a":"12345678"}', { a: '12345678' }],
  ['a number, as a wrong key may give', `12345${'\x0b'.repeat(11)}`, null],
  ['nothing but padding', '\x10'.repeat(16), null],
])('%s', (_, text, value) => {
  expect(decryptResponse(seal(text), api, date, 't', 'n')).toEqual(value);
});

test.each(['', 'no base64!', 'AAAA', 17, null])('%j is no sealed text', (sealed) => {
  expect(decryptResponse(sealed, api, date, 't', 'n')).toBeNull();
});
