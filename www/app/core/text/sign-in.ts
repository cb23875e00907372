import { neighbours } from '../../neighbours.ts';
import { Messenger } from '../bus.ts';
import { build } from '../build.ts';
import { LOG } from '../log.ts';
import { slots } from '../slots.ts';
import { parseUrlParameters } from '../utils/addresses.ts';
import { makePersistState, removePersistState } from '../utils/sign-in-state.ts';

/** Where the browser build is served. */
export function appURL(): string {
  return location.href.includes('localhost') ? location.origin : `${location.origin}/kvt/dravix/`;
}

/**
 * Keeps what the cloud sign-in came back with in the page's address, and opens the app in that address's place:
 * the way back must not lead to a code that is used up.
 */
export function saveAuthCode(): void {
  LOG.i('AUTH', 'saveAuthCode () code found in URL = ');
  const { code = '', state = '' } = parseUrlParameters(location.href);
  localStorage.setItem('authCode', code);
  makePersistState('state', state);
  LOG.i('AUTH', 'saveAuthCode () code saved');
  setTimeout(() => location.replace(appURL()), 100);
}

/** Hands a kept code to the cloud sign-in, once that listens. */
export function processAuthCodeFromStorage(code?: string | null): boolean {
  if (!code) return false;
  LOG.i('AUTH', 'processAuthCodeFromStorage() code = ');
  setTimeout(() => {
    LOG.d('AUTH', 'processAuthCodeFromStorage() Broasdcast authcode ');
    Messenger.postBroadcastMessage({ name: 'wzAuthCode', code });
  }, 300);
  return true;
}

/** The id of the timer that renews the cloud token. */
const RENEWAL_TIMER = 'recurTime';

/** A timer ends with its page, and its number may then be another's: called when the page starts. */
export function forgetEarlierRenewal(): void {
  localStorage.removeItem(RENEWAL_TIMER);
}

/** Removes all that an earlier cloud sign-in has left. */
export function resetForNewLogin(): void {
  LOG.i('AUTH', 'removeAuthCodePostToken()');
  localStorage.removeItem('authCode');
  for (const key of ['state', '__wzun_', 'iat', 'exp', 'access_token', 'refresh_token', 'expires_in']) {
    removePersistState(key);
  }
  if (build.ios) void deleteNativeVerifier();
  else localStorage.removeItem('code_verifier');
  removePersistState('authFlow');

  const timer = localStorage.getItem(RENEWAL_TIMER);
  if (timer) {
    LOG.i('LOGIN', `Cancelled last token updater - recurTime =${timer}`);
    clearInterval(Number(timer));
    localStorage.removeItem(RENEWAL_TIMER);
  }
  if (build.browser && neighbours.PSP?.isPspOn()) void neighbours.PSP.shutdown(true);
}

async function deleteNativeVerifier(): Promise<void> {
  try {
    await slots.PLATFORM_PLUGIN?.deleteInMemValue('code_verifier');
    LOG.i('AUTH', 'MOB-18252 success code_verifier deleteInMemValue');
  } catch (error) {
    LOG.i('AUTH', `MOB-18252 fail code_verifier deleteInMemValue${error}`);
  }
}
