import * as account from '../../server/settings/account.ts';
import { build } from '../../core/build.ts';
import { decodeBase64Unicode, encodeBase64 } from '../../core/utils/credentials.ts';

/** What a cloud sign-in must find again after it has left the page; the rest are settings. */
const STATE_KEYS = ['__wzun_', '__wzsn_', 'upn', 'accountId', 'authFlow'];

const stored = (text: string) => (build.debug ? text : encodeBase64(text));

export function makePersistState(key: string, value: string): void {
  if (STATE_KEYS.includes(key)) localStorage.setItem(stored(key), stored(value));
}

/** Undefined when there is none. */
export function getPersistState(key: string): string | undefined {
  if (!STATE_KEYS.includes(key)) return account.getToken(key) || undefined;
  const value = localStorage.getItem(stored(key));
  if (!value) return undefined;
  return build.debug ? value : decodeBase64Unicode(value);
}

export function removePersistState(key: string): void {
  if (STATE_KEYS.includes(key)) localStorage.removeItem(stored(key));
  else account.setToken(key, '');
}

/** Keeps the cloud sign-in's tokens. */
export function setToken(access: string, refresh: string, expiry: string | number, type: string): void {
  account.setToken('access_token', access);
  account.setToken('refresh_token', refresh);
  account.setToken('expires_in', expiry);
  account.setToken('token_type', type);
}
