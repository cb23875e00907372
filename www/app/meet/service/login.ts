import { LOG } from '../../core/log.ts';
import { nullFunc } from '../../core/namespace.ts';
import { init } from './bridged.ts';
import { refreshOauthToken } from './token.ts';

/** In ms. */
const RENEWAL_PERIOD = 7_200_000;

/** None before the first login, and after one that has failed. */
let session: Promise<void> | undefined;
let renewals: ReturnType<typeof setInterval> | undefined;

/** Without force, a login that stands or is under way is the answer. */
export function login(force = false): Promise<void> {
  init();
  if (force || !session) session = logIn();
  return session;
}

export async function loggedIn(): Promise<void> {
  await session;
}

async function logIn(): Promise<void> {
  try {
    await refreshOauthToken(true);
  } catch (error) {
    LOG.e('davavaservice', `DAVAVASERVICE.login() failed!: ${error}`);
    session = undefined;
    throw error;
  }
  clearInterval(renewals);
  renewals = setInterval(() => refreshOauthToken(true).catch(nullFunc), RENEWAL_PERIOD);
}
