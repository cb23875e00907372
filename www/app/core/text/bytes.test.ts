import { expect, test } from 'vitest';
import {
  concatByteArrays,
  convertDataURIToBinary,
  decodeBase64,
  decodeBase64Unicode,
  encodeBase64,
  Uint8ToString,
} from './bytes.ts';

test.each([
  ['', []],
  ['QQ==', [65]],
  ['QUI', [65, 66]],
  ['QUJD', [65, 66, 67]],
  ['QUJDR', [65, 66, 67]],
  ['Q-I=', [64, 2]],
  ['/+8=', [255, 239]],
])('%s holds the bytes %j', (base64, bytes) => {
  expect(decodeBase64(base64)).toEqual(bytes);
});

test('large byte arrays become text', () => {
  const part = convertDataURIToBinary('data:audio/wav;base64,AP8=');
  const bytes = concatByteArrays([new Uint8Array(200_000).fill(65), part]);
  expect(Uint8ToString(bytes)).toBe(`${'A'.repeat(200_000)}\0\u00ff`);
});

test('any text comes back from Base64', () => {
  expect(encodeBase64('ä€😀')).toBe('w6Tigqzwn5iA');
  expect(decodeBase64Unicode('w6Tigqzwn5iA')).toBe('ä€😀');
});
