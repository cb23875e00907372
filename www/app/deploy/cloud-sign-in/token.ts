import { send } from '../../core/bus.ts';
import { nullFunc } from '../../core/namespace.ts';
import { setToken } from '../../server/settings/sign-in-state.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { DATASTORE } from '../../store/datastore.ts';
import { STORAGE } from '../../store/storage.ts';
import { WZ_ANY_REQ_THROTTLE_DURATION, WZ_TOKEN_REFRESH_INTERVAL_SEC } from './constants.ts';
import { msSince } from '../../core/utils/waiting.ts';

/** A token as the platform gives it, and as the cloud's other parts take it. */
export interface CloudToken {
  access_token: string;
  refresh_token: string;
  /** Seconds. */
  expires_in: number;
  token_type: string;
}

/** When the last token came, in ms since 1970; 0 before any. */
let lastSuccess = 0;
let hasFailed = true;

/** What the app signs in with; the fields are empty when there is none. */
export function fetchWZAuthToken(): CloudToken {
  return {
    access_token: SETTINGS.getToken('access_token') ?? '',
    refresh_token: SETTINGS.getToken('refresh_token') ?? '',
    expires_in: Number(SETTINGS.getToken('expires_in') ?? 0),
    token_type: SETTINGS.getToken('token_type') ?? '',
  };
}

/** The failure for an answer that lacks any of the three fields. */
export const INCOMPLETE = 'error';

export function isComplete(token: Partial<CloudToken> | undefined): token is CloudToken {
  return Boolean(token?.access_token && token.refresh_token && token.expires_in);
}

/**
 * Stores a new token. It also becomes the account's password at the client service server, which takes only the newest.
 */
export function keepToken(token: CloudToken): void {
  lastSuccess = Date.now();
  hasFailed = false;
  setToken(token.access_token, token.refresh_token, token.expires_in, token.token_type);
  SETTINGS.passwordToAuthToken(token);
  if (DATASTORE?.dbConnectionStatus()) STORAGE.setFerrunToken(token).catch(nullFunc);
  send('cloudTokenDue', { seconds: token.expires_in / 2 });
}

/** Takes a token that the cloud's other parts have renewed after a 401, unless the user has logged out. */
export function takeOver(renewed: Partial<CloudToken>): void {
  const isOurs = SETTINGS.isWZAuthEnable() && didTokenRefreshFail() !== -1;
  if (isOurs && isComplete(renewed)) keepToken(renewed);
}

export function forgetToken(): void {
  lastSuccess = 0;
  hasFailed = true;
  setToken('', '', '', '');
}

export function noteFailure(): void {
  hasFailed = true;
}

export function getLastSuccessRefreshTime(): number {
  return lastSuccess;
}

/** Whether the token is too new to be renewed again, or to have expired. */
export function isTokenFresh(): boolean {
  return msSince(lastSuccess) < WZ_ANY_REQ_THROTTLE_DURATION * 1000;
}

/** -1 without a refresh token, 1 when the last renewal has failed or is too long ago, else 0. */
export function didTokenRefreshFail(): -1 | 0 | 1 {
  if (!SETTINGS.getToken('refresh_token')) return -1;
  return hasFailed || Date.now() - lastSuccess > WZ_TOKEN_REFRESH_INTERVAL_SEC * 1000 ? 1 : 0;
}
