import { LOG } from '../log.ts';
import { convertBase64StringToBinary, toBase64 } from '../text/bytes.ts';

/** Base64 of the text's UTF-8 bytes. */
export function encodeBase64(text: string): string {
  return toBase64(new TextEncoder().encode(text));
}

export function decodeBase64Unicode(base64: string): string {
  return new TextDecoder().decode(convertBase64StringToBinary(base64));
}

/** The value of an Authorization header. */
export function makeBasicAuth(user: string, password: string): string {
  LOG.d('UTILS', ` @@@ makeBasicAuth() user = ${LOG.getPwLogHash(user)}`);
  return `Basic ${encodeBase64(`${user && convertUPN(user)}:${password}`)}`;
}

export function unmakeBasicAuth(authorization: string): { user: string; password: string } {
  const credentials = authorization ? decodeBase64Unicode(authorization.slice('Basic '.length)) : '';
  const [user = '', ...password] = credentials.split(':');
  return { user, password: password.join(':') };
}

/** The user's principal name as servers accept it: without a third part, as in "anna@shop.com@tenant". */
export function convertUPN(user: string): string {
  const converted = user.split('@').slice(0, 2).join('@');
  LOG.e('Utils', `username = ${LOG.getPwLogHash(user)} convertedUsername = ${LOG.getPwLogHash(converted)}`);
  return converted;
}

/** A random version-4 identifier. */
export function createRealUUID(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(16));
  bytes[6] = (bytes[6]! & 0x0f) | 0x40;
  bytes[8] = (bytes[8]! & 0x3f) | 0x80;
  const digits = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-');
}
