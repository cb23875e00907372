import { roof } from '../../core/roof.ts';
import { qd$ } from '../../core/bridge/promises.ts';
import { post } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { tryCall } from '../../core/namespace.ts';
import { slots } from '../../core/slots.ts';
import { alt } from '../../core/tracing/usage-metrics.ts';
import { offerRestart } from '../restart-offer.ts';
import { isWZAuthEnable, zamPassword } from '../settings/account.ts';
import { invalidatePassword, validatePassword } from '../settings/validity.ts';
import { codes, STATUS_MESSAGE, type SessionStatus, type StatusHandler } from './codes.ts';
import { connection } from './connection.ts';
import { reactionTo } from './refusals.ts';
import { sendPostponed } from './service-messages.ts';

/** The web socket's bit in `Channel`. */
const SOCKET = 2;

let current: SessionStatus = codes.WSP_Closed;
let restartOffered = false;

export function getStatus(): SessionStatus {
  return current;
}

/** Forgets the last session's status when a login begins. Nobody is told of that. */
export function clearStatus(): void {
  current = codes.WSP_Closed;
}

/**
 * Makes the handler for the link's status changes, which informs the rest of the app. A check of credentials concerns
 * only its caller, and so does the login after a dead link was replaced in time: the app has noticed nothing, but the
 * caller has to register for events again.
 */
export function statusReporter(onStatus: StatusHandler, isCheck: boolean): StatusHandler {
  return (status, code, reason) => {
    if (status < codes.WSP_LoginFailed) kivo.logCheckpoint(alt.checkpoint.WebSocketError);
    const before = current;
    const hasChanged = status !== before;
    if (!hasChanged && status !== codes.WSP_Success) return;
    LOG.i('comms', `Wsp status changed to ${status}, was: ${before}`);
    current = status;
    if (status === codes.WSP_ConnectionRetrying) void logNetwork();
    if (status === codes.WSP_Success) tryCall(onLogin, before, isCheck);

    const reaction = status === codes.WSP_LoginFailed ? react(code, reason) : undefined;
    if (reaction?.tells ?? true) tryCall(onStatus, status, code, reason);
    if (!isCheck && hasChanged && (reaction?.announces ?? true)) announce(status, code);
  };
}

function announce(status: SessionStatus, code?: string): void {
  post(STATUS_MESSAGE, { status, code });
}

function onLogin(before: SessionStatus, isCheck: boolean): void {
  const { user, password } = connection.credentials;
  validatePassword(password, SOCKET, user);
  if (before === codes.WSP_ConnectionRetrying) {
    slots.PLATFORM_PLUGIN?.checkNetworkConnection();
    roof.PSP.onWspReconnected();
  }
  // Not after a check, which may be of another user's credentials.
  if (!isCheck) sendPostponed();
  if (!kivo.app.launchedWithoutServer || restartOffered) return;
  restartOffered = true;
  offerRestart();
}

function react(code?: string, reason?: string): ReturnType<typeof reactionTo> {
  const reaction = reactionTo({
    code,
    reason,
    isCloud: isWZAuthEnable(),
    isFresh: roof.WZAUTHMODEL.isTokenFresh(),
  });
  if (reaction.stops) {
    connection.preventRetries();
    const { user, password } = connection.credentials;
    invalidatePassword(password, SOCKET, user);
  }
  if (reaction.renews) void renewToken();
  return reaction;
}

async function renewToken(): Promise<void> {
  try {
    await roof.WZAUTHMODEL.refreshWzAuthToken(true);
  } catch (error) {
    LOG.e('comms', `The token was not refreshed: ${error}`);
    return;
  }
  setTimeout(() => roof.MODEL.connectToWSP(zamPassword()), 100);
}

async function logNetwork(): Promise<void> {
  LOG.i('comms', `Network status: ${await qd$.getNetworkStatus()}`);
}
