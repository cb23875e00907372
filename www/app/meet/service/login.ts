import { build } from '../../core/build.ts';
import { LOG } from '../../core/log.ts';
import { nullFunc } from '../../core/namespace.ts';
import { PHONE } from '../../calls/dial/phone.ts';
import { hasNativeSdk, linkAccount, offerToken, prepareSdk } from '../native/link.ts';
import { service } from './state.ts';
import { refreshOauthToken } from './token.ts';
import { blockVoip } from './voice.ts';

/** In ms. */
const RENEWAL_PERIOD = 7_200_000;

/** The last login. Undefined before the first, and after one that has failed. */
let session: { done: Promise<void>; isUnderWay: boolean } | undefined;
let renewals: ReturnType<typeof setInterval> | undefined;

/** Logs in, unless a login is under way or, without `force`, stands already. */
export function login(force = false, relinks = true): Promise<void> {
  if (!session || (force && !session.isUnderWay)) session = { done: logIn(relinks), isUnderWay: true };
  return session.done;
}

export async function loggedIn(): Promise<void> {
  await session?.done;
}

/** Offers a renewed token to the native part. A login that is under way does that itself, when the time has come. */
export function onTokenRenewed(): void {
  if (!session?.isUnderWay) offerToken(service.token);
}

async function logIn(relinks: boolean): Promise<void> {
  const isNative = hasNativeSdk();
  try {
    if (isNative) await prepareSdk(relinks);
    const token = await refreshOauthToken(true);
    clearInterval(renewals);
    renewals = setInterval(() => refreshOauthToken(true).catch(nullFunc), RENEWAL_PERIOD);
    if (build.ios && PHONE.phoneIsInUse()) blockVoip(true);
    if (isNative) await linkAccount(token);
    session!.isUnderWay = false;
  } catch (error) {
    LOG.e('davavaservice', `DAVAVASERVICE.login() failed!: ${error}`);
    session = undefined;
    throw error;
  }
}
