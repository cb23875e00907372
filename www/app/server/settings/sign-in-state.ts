import * as account from './account.ts';
import { build } from '../../core/build.ts';
import { asText } from '../../core/utils/records.ts';
import { decodeBase64Unicode, encodeBase64 } from '../../core/text/bytes.ts';

/**
 * The keys of what a cloud sign-in needs when it comes back to the page. Tokens are not among them: those are
 * settings.
 */
const STATE_KEYS = ['__wzun_', '__wzsn_', 'upn', 'accountId', 'authFlow'] as const;
type StateKey = (typeof STATE_KEYS)[number];
type TokenKey = Parameters<typeof account.getToken>[0];

/** Whether a key belongs to the sign-in's state. Hosts read that and the tokens by the same operations. */
const isState = (key: string): key is StateKey => (STATE_KEYS as readonly string[]).includes(key);
const stored = (text: string) => (build.debug ? text : encodeBase64(text));

export function makePersistState(key: StateKey, value: string): void {
  if (isState(key)) localStorage.setItem(stored(key), stored(value));
}

/** The value under a key of the sign-in's state, or a token; undefined when there is none. */
export function getPersistState(key: StateKey | TokenKey): string | undefined {
  if (!isState(key)) return asText(account.getToken(key)) || undefined;
  const value = localStorage.getItem(stored(key));
  if (!value) return undefined;
  return build.debug ? value : decodeBase64Unicode(value);
}

export function removePersistState(key: StateKey | TokenKey): void {
  if (isState(key)) localStorage.removeItem(stored(key));
  else account.setToken(key, '');
}

/** Remembers the sign-in's state. The returned function restores it. */
export function keepSignInState(): () => void {
  const kept = STATE_KEYS.map((key) => [key, getPersistState(key)] as const);
  return () => {
    for (const [key, value] of kept) {
      if (value) makePersistState(key, value);
      else removePersistState(key);
    }
  };
}

/** Stores the tokens of the cloud sign-in. */
export function setToken(access: string, refresh: string, expiry: string | number, type: string): void {
  account.setToken('access_token', access);
  account.setToken('refresh_token', refresh);
  account.setToken('expires_in', expiry);
  account.setToken('token_type', type);
}
