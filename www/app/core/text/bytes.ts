const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/';

/** The bytes of a Base64 text. Its end may be missing, and unknown characters count as 0. */
export function decodeBase64(base64: string): number[] {
  const digits = [...base64.replace(/=+$/, '')].map((char) => Math.max(ALPHABET.indexOf(char), 0));
  const bytes: number[] = [];
  for (let at = 0; at < digits.length; at += 4) {
    const [a = 0, b, c, d] = digits.slice(at, at + 4);
    if (b !== undefined) bytes.push((a << 2) | (b >> 4));
    if (c !== undefined) bytes.push(((b! & 15) << 4) | (c >> 2));
    if (d !== undefined) bytes.push(((c! & 3) << 6) | d);
  }
  return bytes;
}

export function convertBase64StringToBinary(base64: string): Uint8Array<ArrayBuffer> {
  const text = atob(base64);
  // A plain loop, as a mapping function would take seconds for megabytes.
  const bytes = new Uint8Array(text.length);
  for (let index = 0; index < text.length; index++) bytes[index] = text.charCodeAt(index);
  return bytes;
}

/** The bytes that a Base64 data URL holds. */
export function convertDataURIToBinary(dataUrl: string): Uint8Array<ArrayBuffer> {
  const marker = ';base64,';
  return convertBase64StringToBinary(dataUrl.slice(dataUrl.indexOf(marker) + marker.length));
}

export function concatByteArrays(arrays: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const joined = new Uint8Array(arrays.reduce((length, array) => length + array.length, 0));
  let offset = 0;
  for (const array of arrays) {
    joined.set(array, offset);
    offset += array.length;
  }
  return joined;
}

/** The number of characters for one call: a function takes only so many arguments. */
const SLICE = 0x8000;

/** Makes a text with one character for each byte. */
export function Uint8ToString(bytes: Uint8Array): string {
  let text = '';
  for (let at = 0; at < bytes.length; at += SLICE) {
    text += String.fromCharCode(...bytes.subarray(at, at + SLICE));
  }
  return text;
}

export function toBase64(bytes: Uint8Array): string {
  return btoa(Uint8ToString(bytes));
}

/** Base64 of the text's UTF-8 bytes. */
export function encodeBase64(text: string): string {
  return toBase64(new TextEncoder().encode(text));
}

export function decodeBase64Unicode(base64: string): string {
  return new TextDecoder().decode(convertBase64StringToBinary(base64));
}
