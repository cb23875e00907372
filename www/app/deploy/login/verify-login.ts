import { CHATMODEL } from '../../chat/index.ts';
import { roof } from '../../core/roof.ts';
import { build } from '../../core/build.ts';
import { LOG } from '../../core/log.ts';
import { nullFunc } from '../../core/namespace.ts';
import { pause, TimedOut, within } from '../../core/utils/waiting.ts';
import { ERROR_TYPE, isServerError, type HttpFailure } from '../../server/errors.ts';
import { COMMS } from '../../server/http/index.ts';
import { SERVICES } from '../../server/services/index.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { settings } from '../../core/settings/tree.ts';
import { WSP } from '../../server/socket/index.ts';
import { getConfig } from '../config/refresh.ts';

export interface Credentials {
  server: string;
  user: string;
  /** For a cloud account, its token. */
  password: string;
}

/** What the server says of credentials that it does not take. */
const REFUSED = 'AUTHENTICATION_FAILED';

/** The web socket has not taken a login: for the reason that the server gave, or for want of a connection. */
class SocketLoginFailure extends Error {
  readonly isRefusal: boolean;

  constructor(reason?: string) {
    super(reason ? `The server does not take the login: ${reason}` : 'There is no connection to the server');
    this.isRefusal = reason === REFUSED;
  }
}

const isRefusedBySocket = (failure: unknown): boolean =>
  failure instanceof SocketLoginFailure && failure.isRefusal;

const ATTEMPT_LASTS = 30_000;
/** The waits between the attempts, in ms. */
export const WAITS = [5000, 10_000, 20_000, 40_000];

/** Has the server check the credentials on its web socket. Rejects when it refuses them, or can't be reached. */
export async function tryWspLogin(credentials: Credentials, signal: AbortSignal): Promise<void> {
  for (let attempt = 0; ; attempt++) {
    LOG.i('Login', `Attempting wsp login, attempt: ${attempt + 1}`);
    try {
      return await logInOnce(credentials, signal);
    } catch (failure) {
      signal.throwIfAborted();
      const isRefused = isRefusedBySocket(failure);
      if (isRefused) await checkRefusal(failure, credentials);
      const wait = WAITS[attempt];
      LOG.w('Login', `Wsp login failed: ${failure}`);
      if (wait === undefined) throw isRefused ? new SocketLoginFailure() : failure;
      await pause(wait, signal);
    }
  }
}

async function logInOnce({ server, user, password }: Credentials, signal: AbortSignal): Promise<void> {
  COMMS.setServer(server, user, password);
  let isTaken = false;
  const outcome = new Promise<void>((resolve, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason), { once: true });
    const onStatus = (status: number, code?: string) => {
      if (signal.aborted) return;
      if (status === WSP.WSP_Success) {
        isTaken = true;
        CHATMODEL.onNewWSPConnection(code === 'detached');
        return resolve();
      }
      // Once the server has accepted the login, a lost link reconnects by itself. A reset would end the login that the
      // start reuses.
      if (isTaken) return;
      const failure = new SocketLoginFailure(code);
      // Keeps the socket from trying again by itself: the next attempt is made here.
      if (!failure.isRefusal) WSP.reset();
      return reject(failure);
    };
    WSP.login(user, password, roof.MODEL.handleWSPMessage, onStatus, true, server).catch(nullFunc);
  });
  try {
    await within(ATTEMPT_LASTS, outcome);
  } catch (failure) {
    if (failure instanceof TimedOut) WSP.setConnecting(false);
    throw failure;
  }
  LOG.i('Login', 'Wsp login succeeded');
}

/** Resolves if the server accepts the credentials by HTTP, as its web socket may refuse everybody while it starts. */
async function checkRefusal(refusal: unknown, credentials: Credentials): Promise<void> {
  if (build.browser) throw refusal;
  if (settings.newPassword) {
    LOG.i('Login', 'Wsp login failed. Pending password is set - applying it.');
    // The app restarts with the pending password, so this login never ends.
    await getConfig(nullFunc, true);
    return new Promise(nullFunc);
  }
  return askByRequest(credentials);
}

/** Checks the credentials by HTTP, as a web socket that is still starting may refuse valid ones. */
export async function askByRequest({ user, password }: Omit<Credentials, 'server'>): Promise<void> {
  LOG.i('Login', 'Wsp login failed. Performing a webservice request and then retrying if that succeeds ...');
  // Without this, the refusal that was just noted would block the request.
  SETTINGS.validatePassword(password, 3, user);
  try {
    await SERVICES.getDestinations();
  } catch (error) {
    if (isDenied(error)) SETTINGS.invalidatePassword(password, 3, user);
    throw error;
  }
}

export class NoNetwork extends Error {
  constructor() {
    super('There is no network');
  }
}

/** Whether the server has refused the credentials. Anything else is a matter of the connection. */
export function isRefusal(failure: unknown): boolean {
  return isRefusedBySocket(failure) || (statusOf(failure) >= 400 && statusOf(failure) < 500);
}

/**
 * Whether a request was refused for its credentials. A starting server may answer with any other status. For a cloud
 * account, a 401 only means that the token has expired.
 */
export const isDenied = (failure: unknown): boolean =>
  statusOf(failure) === 403 || (statusOf(failure) === 401 && !SETTINGS.isWZAuthEnable());

/** The HTTP status of a failed request; 0 for any other failure. */
export function statusOf(failure: unknown): number {
  if (!isServerError(failure) || failure.errorType !== ERROR_TYPE.COMMS_FAILED) return 0;
  return (failure.data as HttpFailure).status;
}
