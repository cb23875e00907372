import { createDecipheriv, createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { decryptText, encryptText } from './openssl-aes.ts';

const passphrase = 'Wq3ZtRv8Nc2HyJx6Fm9KdPs4Gu7LbTa5';

// Made with: printf '…' | openssl enc -aes-256-cbc -md md5 -a -pass pass:…
const written = `U2FsdGVkX18DCmTtviv2PENHh39RUPrHOdrS98sKZYJ79URQo2LbsrTg/ucy7qXG
m7lbnfhPqnXbAbXLvNPIjT/YatdF1uEtr4qvKGaLd5DgObCqJuhvJYkVO2rF7zDW
snif0Wx4pOXfXLwPWYWkRD5iBk0UEx8Ykt6EPksYW4MAzMvRDod9isVsJ7+UwgqV
`;

test('reads what openssl wrote', () => {
  expect(decryptText(written, passphrase)).toBe(
    '{"note":"Grüße, 世界 👋","accounts":{"name_of_account":{"zam":{"server_ip":{"value":"css.example","access":28}}}}}',
  );
});

/** Decrypts the text by other means than the module does. */
function openssl(base64: string): string {
  const bytes = Buffer.from(base64, 'base64');
  expect(bytes.toString('latin1', 0, 8)).toBe('Salted__');
  const digest = (before: Buffer) =>
    createHash('md5').update(before).update(passphrase).update(bytes.subarray(8, 16)).digest();
  const first = digest(Buffer.alloc(0));
  const second = digest(first);
  const decipher = createDecipheriv('aes-256-cbc', Buffer.concat([first, second]), digest(second));
  return decipher.update(bytes.subarray(16), undefined, 'utf8') + decipher.final('utf8');
}

test.each([
  ['an empty text', ''],
  ['one whole block', 'sixteen letters!'],
  ['letters of one to four bytes', 'aü世👋'],
  ['several stretches', 'ü'.repeat(400_000)],
  ['exactly one stretch', 'x'.repeat(48 * 4096 - 16)],
  ['exactly two stretches', 'x'.repeat(2 * 48 * 4096 - 16)],
])('writes what openssl reads: %s', async (_, text) => {
  expect(openssl(await encryptText(text, passphrase)) === text).toBe(true);
});

test('salts each text anew', async () => {
  expect(await encryptText('same', passphrase)).not.toBe(await encryptText('same', passphrase));
});

test.each([
  ['another passphrase', written, 'wrong'],
  ['a text cut short', written.slice(0, 100), passphrase],
  ['no ciphertext', btoa('Something else, long enough'), passphrase],
  ['no Base64', '{"logLevel":31}', passphrase],
])('refuses %s', (_, text, key) => {
  expect(() => decryptText(text, key)).toThrow();
});
