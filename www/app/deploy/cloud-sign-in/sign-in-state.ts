import * as account from '../../server/settings/account.ts';
import { build } from '../../core/build.ts';
import { decodeBase64Unicode, encodeBase64 } from '../../core/utils/credentials.ts';

/** What a cloud sign-in must find again after it has left the page. The tokens are settings. */
type StateKey = '__wzun_' | '__wzsn_' | 'upn' | 'accountId' | 'authFlow';

const stored = (text: string) => (build.debug ? text : encodeBase64(text));

export function makePersistState(key: StateKey, value: string): void {
  localStorage.setItem(stored(key), stored(value));
}

/** Undefined when there is none. */
export function getPersistState(key: StateKey): string | undefined {
  const value = localStorage.getItem(stored(key));
  if (!value) return undefined;
  return build.debug ? value : decodeBase64Unicode(value);
}

export function removePersistState(key: StateKey): void {
  localStorage.removeItem(stored(key));
}

/** Keeps the cloud sign-in's tokens. */
export function setToken(access: string, refresh: string, expiry: string | number, type: string): void {
  account.setToken('access_token', access);
  account.setToken('refresh_token', refresh);
  account.setToken('expires_in', expiry);
  account.setToken('token_type', type);
}
