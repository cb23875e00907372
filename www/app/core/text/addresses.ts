import { IS_DESKTOP_CLIENT } from '../platform.ts';
import { kivo } from '../kivo.ts';
import { asTyped } from './phone-text.ts';

export function getImagePath(file: string): string {
  return `resources/images/${file.endsWith('.svg') ? 'svg' : 'png'}/${file}`;
}

/** The address from which the browser build is served. */
export function appURL(): string {
  return location.href.includes('localhost') ? location.origin : `${location.origin}/kvt/dravix/`;
}

/** The address with its scheme in lower case. An address without a web scheme gets "http://". */
export function webAddress(address: string): string {
  const [scheme] = /^https?:\/\//i.exec(address) ?? [];
  return scheme ? scheme.toLowerCase() + address.slice(scheme.length) : `http://${address}`;
}

/** Opens a web address outside the app. */
export function openUrl(address: string): void {
  kivo.externalUrl(webAddress(address));
}

/** The parameters of an address. Of several with one name the last counts, and a value ends at a second "=". */
export function parseUrlParameters(address: string): Record<string, string> {
  const query = address.slice((address + '?').indexOf('?') + 1);
  return Object.fromEntries(
    query
      .split('&')
      .map((part) => part.split('='))
      .filter(([name, value]) => name && value !== undefined)
      .map(([name, value]) => [decoded(name!), decoded(value!)]),
  );
}

/** Decodes a text. Links come from outside: with a stray "%", the text stays as it is. */
function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

export function noTrailingSlashUrl(address: string): string {
  let end = address.length;
  while (address[end - 1] === '/') end--;
  return address.slice(0, end);
}

/** Encodes a text like the value of a form's field. */
export function urlEncode(text: string): string {
  return encodeURIComponent(text)
    .replace(/[!'()*~]/g, (char) => `%${char.charCodeAt(0).toString(16).toUpperCase()}`)
    .replaceAll('%20', '+');
}

const PLAIN = String.raw`\w$\-.+!*'(),;:&=`;
const escaped = (characters: string) => `(?:[${characters}]|%[0-9A-Fa-f]{2})`;
const BYTE = String.raw`(?:25[0-5]|2[0-4]\d|1?\d?\d)`;
const HOST = String.raw`(?:(?:${BYTE}\.){3}${BYTE}|localhost|(?:[A-Za-z0-9\-\u00c0-\u017f]+\.)+[A-Za-z]{2,})`;
const WEB_URL = new RegExp(
  `^https?://(?:${escaped(PLAIN)}+@)?${HOST}(?::\\d+)?` +
    `(?:/${escaped(`${PLAIN}@/`)}*(?:\\?${escaped(`${PLAIN}@/?`)}*)?(?:#${escaped(`${PLAIN}@/?`)}*)?)?$`,
);

/** Whether the text is a complete web address. */
export function isValidWebUrl(text: string): boolean {
  return WEB_URL.test(text);
}

/** Whether an address may be saved as it was typed: any text without a scheme, or with a web scheme. */
export function isValidUrlEntry(text: string): boolean {
  const entry = text.toLowerCase();
  return !entry.includes('://') || (IS_DESKTOP_CLIENT ? /^https?:\/\/./s : /^https?:\/\//).test(entry);
}

const RUN = String.raw`[^\s<>()[\].,;:@"]`;
const EMAIL = new RegExp(`^(?:${RUN}+(?:\\.${RUN}+)*|".+")@(?:${RUN}+\\.)+${RUN}{2,}$`);

export function validateEmail(text: string): boolean {
  return EMAIL.test(text);
}

/** Whether the text could be dialled: digits, with what people write between them. */
export function isPhoneNumber(text: string): boolean {
  return /^[\d,p#*+()\-./]+$/.test(asTyped(text).replaceAll(' ', ''));
}
