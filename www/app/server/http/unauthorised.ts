import { isSwitchingAccount } from '../settings/stored/persistence.ts';
import { roof } from '../../core/roof.ts';
import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { makeBasicAuth } from '../basic-auth.ts';
import { USER } from '../user/index.ts';
import { isWZAuthEnable, zamPassword, zamServer, zamUsername } from '../settings/account.ts';
import { settings } from '../../core/settings/tree.ts';
import { invalidatePasswordAuth } from '../settings/validity.ts';
import { WSP } from '../socket/index.ts';
import { server, urlAt } from './server.ts';
import { msSince } from '../../core/utils/waiting.ts';

/** A sent request: the credential that it carried, and where it went. */
interface Sent {
  auth: string;
  address(): string;
}

/** When a refusal last led to a new token, in ms since 1970. 0 when the server has accepted the credential since. */
let lastHandled = 0;
/** The refresh under way, shared by all: several at once would use up the refresh token. */
let refresh: Promise<void> | undefined;

/** Call this when the server has accepted the request's credential. */
export function credentialAccepted(sent: Sent): void {
  if (isAccountsOwn(sent)) lastHandled = 0;
}

/** Call this when the server has answered the request with 401. */
export function credentialRefused(sent: Sent): void {
  // During a change of accounts, the credential is the next account's, and the login tells the user.
  if (!isAccountsOwn(sent) || isSwitchingAccount()) return;
  if (isWZAuthEnable()) return void handle401ForWZ();
  if (!settings.accountIsLDAP && !build.browser) return;
  const hasAccount = Object.keys(USER.account).length > 0;
  if (!hasAccount) invalidatePasswordAuth(sent.auth, 1);
  else if (!kivo.app.authFailed) void kivo.app.onAuthFail();
}

/**
 * Whether the request carried the account's present credential to its own server. Any other refusal says nothing
 * about the account. Before the login, the stored account counts.
 */
function isAccountsOwn(sent: Sent): boolean {
  if (!sent.auth) return false;
  const { host, auth } = server.host
    ? server
    : { host: zamServer(), auth: makeBasicAuth(zamUsername(true), zamPassword()) };
  return sent.auth === auth && originOf(sent.address()) === originOf(urlAt(host, '/'));
}

const originOf = (url: string): string => (URL.canParse(url) ? new URL(url).origin : '');

/** Renews a cloud account's token after a 401, and logs in to the web socket with it. */
export function handle401ForWZ(): Promise<void> {
  if (msSince(lastHandled) <= roof.WZAUTHMODEL.COMMS401_IGNORE_DUR * 1000) return Promise.resolve();
  refresh ??= renewToken().finally(() => (refresh = undefined));
  return refresh;
}

async function renewToken(): Promise<void> {
  try {
    await roof.WZAUTHMODEL.refreshWzAuthToken(true);
  } catch (error) {
    LOG.e('comms', `handle401ForWZ() the token was not refreshed: ${error}`);
    return;
  }
  lastHandled = Date.now();
  // The socket has to log in again, as it still uses the old token.
  setTimeout(() => {
    WSP.closeWSPConnectionPush();
    setTimeout(() => roof.MODEL.connectToWSP(zamPassword()), 400);
  }, 100);
}
