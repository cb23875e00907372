import { isDesktopHost } from '../../core/bridge/shell.ts';
import { build, isPlainPage } from '../../core/build.ts';
import { holdoff } from '../../core/utils/holdoff.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { nullFunc } from '../../core/namespace.ts';
import { convertUPN } from '../basic-auth.ts';
import { md5Of } from '../../core/text/md5.ts';
import { isWZAuthEnable, zamPassword, zamServer } from '../settings/account.ts';
import { isPasswordValid } from '../settings/validity.ts';
import type { Account } from '../user/account-record.ts';
import { USER } from '../user/index.ts';
import { codes, type StatusHandler } from './codes.ts';
import { connection } from './connection.ts';
import type { MessageHandler } from './messages.ts';
import { retryIntervals } from './reconnecting.ts';
import { clearStatus, statusReporter } from './status.ts';

interface Login {
  user: string;
  password: string;
  onMessage: MessageHandler;
  onStatus: StatusHandler;
  isCheck: boolean;
  server: string | undefined;
}

/** The latest login. An older one that still waits for the account is given up. */
let latest: Login | undefined;
/** The next attempt of a login for which the account could not be fetched. */
const retry = new holdoff(nullFunc);
let lastLocation: string | undefined;

/** The address of the last link. */
export function getLastLocation(): string | undefined {
  return lastLocation;
}

/** The id by which the server recognises the device. */
export function clientId(): string {
  return md5Of(kivo.app.deviceId ?? '');
}

/**
 * Logs in to the server's web socket, and resolves once that has succeeded. Each change of the session's state
 * goes to `onStatus`. A check only tries the credentials: nobody else hears of it, and the account is not needed.
 */
export function login(
  user: string,
  password: string,
  onMessage: MessageHandler = nullFunc,
  onStatus: StatusHandler = nullFunc,
  isCheck = false,
  server?: string,
): Promise<void> {
  forgetLogin();
  latest = { user, password, onMessage, onStatus, isCheck, server };
  const outcome = attempt(latest, 0);
  // Many callers only use the status: no unhandled rejection.
  outcome.catch(nullFunc);
  return outcome;
}

/** Gives up a login that still waits for the account. */
export function forgetLogin(): void {
  retry.cancel();
  latest = undefined;
}

/** Starts the next attempt at once, if one is planned. */
export function retryLogin(): void {
  if (retry.waiting()) retry.cancel(true);
}

/** Sets the password with which the next login is sent. */
export function modifyPassword(password: string): void {
  if (latest) latest.password = password;
  connection.modifyPassword(password);
}

async function attempt(login: Login, retries: number): Promise<void> {
  const { user, password, onStatus, isCheck } = login;
  if (!isPasswordValid(password, 2, user)) {
    LOG.e('comms', `login(${LOG.getPwLogHash(user)}) aborting login as the password is invalid`);
    onStatus(codes.WSP_LoginFailed, 'AUTHENTICATION_FAILED');
    throw new Error('AUTHENTICATION_FAILED');
  }
  if (isCheck) return connect(login);
  let account;
  try {
    account = await USER.getAccountInfo();
    await USER.getContact();
  } catch (error) {
    if (login === latest) tryAgain(login, retries);
    throw error;
  }
  if (login !== latest) throw new Error('Another login has taken the place of this one');
  return connect(login, account);
}

function tryAgain(login: Login, retries: number): void {
  const wait = retryIntervals[Math.min(retries, retryIntervals.length - 1)]!;
  LOG.w('comms', `login() without the account, trying again in ${wait} s`);
  retry.delay(wait * 1000, () => void attempt(login, retries + 1).catch(nullFunc));
}

function connect(login: Login, account?: Account): Promise<void> {
  const { user, onMessage, onStatus, isCheck, server = zamServer() } = login;
  lastLocation = locationOf(server);
  LOG.d('WSP_URL', lastLocation);
  clearStatus();
  return connection.connect(
    {
      server,
      location: lastLocation,
      user: convertUPN(user),
      // Read again, as the token may have been renewed since.
      password: build.browser && isWZAuthEnable() ? zamPassword() : login.password,
      clientVersion: `${build.clientName}/${build.appVersion}${isDesktopHost() ? '(Simulator)' : ''}`,
      tenant: account?.tenant,
      contactId: account?.contactID,
      chat: !isCheck && USER.isChatEnabled(),
      call: !isCheck && USER.hasCallFeature(),
    },
    { onMessage, onStatus: statusReporter(onStatus, isCheck), isCheck },
  );
}

/** The socket's address. A debug page that was loaded over http comes from the same port as the socket. */
function locationOf(server: string): string {
  const origin = isPlainPage() ? `ws://${server}` : `wss://${server}:36008`;
  return `${origin}/?S_VER=2&S_KEY=${clientId()}`;
}
