import { build } from '../../core/build.ts';
import { setUpCloudPush } from '../push/cloud-push.ts';
import { push } from '../push/state.ts';
import { startChat } from '../../chat/open-chat.ts';
import type { Deferred } from '../../core/deferred.ts';
import { LOG } from '../../core/log.ts';
import { nullFunc } from '../../core/namespace.ts';
import { roof } from '../../core/roof.ts';
import { pause, within } from '../../core/utils/waiting.ts';
import { refreshWzAuthToken } from '../../deploy/cloud-sign-in/refresh.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { STORAGE } from '../../store/storage.ts';
import { FerrunNotificationService } from '../channel/notification-service.ts';
import { constants, TAG } from '../constants.ts';
import { createWebSocketSubscriptions } from '../conversations/events.ts';
import { getConversations, getStreams } from '../conversations/list-fetch.ts';
import { everything, followDirectory, getClientCacheConversation } from '../conversations/tables.ts';
import { convertTagsToVisibilityProperty } from '../conversations/visibility.ts';
import { Backoff, isOutage, logFailure, statusOf } from '../failures.ts';
import { syncAvatarWithFerrun } from '../profile.ts';
import { cloudSdk, hasSdk } from '../sdk.ts';
import { broadcast, cloud, isOffline, networkReturns, renewAuthGate } from '../state.ts';
import { authenticate, FOREIGN_TOKEN, usesPush } from './authenticate.ts';
import { heldToken, renewOrGetToken } from './token.ts';

/** In ms. What changes between a list and its subscription is in neither, so the lists wait: but not for long. */
const SUBSCRIPTIONS_FIRST = 2000;

/** In ms. So long a phone's start waits for its push token. */
const TOKEN_FIRST = 10_000;

/** In ms, between the attempts while the platform can't be reached. */
const LONGEST_WAIT = 60_000;

const backoff = new Backoff();

/** Signs in, opens the channel of changes and fetches the lists. */
export async function start(): Promise<void> {
  if (!hasSdk()) return LOG.e(TAG, 'start -> ferrunSdk does not exist.');
  begin();
  // Who has been shown what the device holds waits for nothing more.
  const gate = cloud.startedOffline ? cloud.authGate : renewAuthGate();
  const { signal } = cloud.run;
  try {
    await signIn(gate, signal);
    if (usesPush() && !build.debug) await within(TOKEN_FIRST, push.tokenIsKnown.promise).catch(nullFunc);
    signal.throwIfAborted();
    makeServices();
    void setUpCloudPush();
    void syncAvatarWithFerrun();
    openPushedConversation();
    await within(SUBSCRIPTIONS_FIRST, createWebSocketSubscriptions()).catch(nullFunc);
    await fetchLists();
  } catch (failure) {
    logFailure('start -> Could not complete Ferrun chat startup, error')(failure);
  }
  sendSyncDone();
}

/** Shows what the device has kept, and that stays until the platform has let the user in. */
export async function startOffline(): Promise<void> {
  if (!hasSdk()) return LOG.e(TAG, 'start_offline -> ferrunSdk does not exist.');
  begin();
  const { signal } = cloud.run;
  const gate = renewAuthGate();
  cloud.startedOffline = true;
  await getClientCacheConversation();
  cloud.offlineToken = await heldToken();
  gate.resolve();
  openPushedConversation();
  sendSyncDone();
  networkReturns(signal).then(start, nullFunc);
}

function begin(): void {
  followDirectory();
  cloudSdk().AuthenticationService.onLoss = signInAnew;
}

/** For a device that has slept for weeks, whose token has run out. A start that fails tries again itself. */
function signInAnew(): void {
  // There the user may have to help.
  if (SETTINGS.isWZAuthEnable()) return void refreshWzAuthToken(true).catch(nullFunc);
  if (!cloud.enabledFlag || cloud.startedOffline || cloud.authGate.state !== 'fulfilled') return;
  LOG.i(TAG, 'The session at the platform has ended');
  cloud.userClaims = undefined;
  void start();
}

async function signIn(gate: Deferred, signal: AbortSignal): Promise<void> {
  try {
    const token = cloud.userClaims ? undefined : await renewOrGetToken();
    signal.throwIfAborted();
    await authenticate(token);
    backoff.reset();
  } catch (failure) {
    const isLatest = gate === cloud.authGate && !signal.aborted;
    if (isLatest && !(await retryStart(failure, signal))) gate.reject(failure);
    throw failure;
  }
}

/**
 * Plans another start, and answers whether those who wait for the session should wait for it. An outage ends at some
 * time: after a minute of it they are told, and the attempts go on. What is refused again and again stays refused.
 */
async function retryStart(failure: unknown, signal: AbortSignal): Promise<boolean> {
  const isRefusal = failure === FOREIGN_TOKEN || [401, 403].includes(statusOf(failure));
  const { isSpent } = backoff;
  if (isRefusal ? isSpent : !isOutage(failure)) return false;
  await STORAGE.clearFerrunToken().catch(logFailure('Retry startup error!'));
  const delay = Math.min(backoff.next(), LONGEST_WAIT);
  LOG.i(TAG, `retryStart -> Retrying in ${delay / 1000} s`);
  pause(delay, signal).then(start, nullFunc);
  return !isSpent;
}

/** The channel first: a client takes the one that is there when it is made. */
function makeServices(): void {
  const channel = (cloud.notificationService ??= new FerrunNotificationService());
  cloud.chatService ??= new (cloudSdk().ChatService)();
  channel.topicFocusedNotify = cloud.chatService.notifications();
  cloud.servicesGate.resolve();
  if (cloud.startedOffline) comeOnline();
}

/** What is shown stays. Whom only the platform knows gets their name. */
function comeOnline(): void {
  cloud.startedOffline = false;
  roof.WZ_CHAT_VIEW.setHeaderButtons(isOffline());
  for (const conversation of everything()) void conversation.findStrangers();
}

async function fetchLists(): Promise<void> {
  await Promise.allSettled([
    getConversations(true, true).then(convertTagsToVisibilityProperty),
    getStreams(true, true),
  ]);
}

/** Opens the conversation of the notice that has started the app, once. */
function openPushedConversation(): void {
  const { pushTypeDetail } = roof;
  const { isFerrun, convId, isStream, payload } = pushTypeDetail;
  if (!isFerrun) return;
  for (const field of ['isFerrun', 'convId', 'isStream', 'payload'] as const) delete pushTypeDetail[field];
  LOG.d(TAG, `onClosedPushReceived -> Opening ${convId}`);
  const options = { ferrun: true, fromPush: true, isStream: Boolean(isStream), payload };
  void startChat(null, { ...options, convId: String(convId), showHistory: true });
}

function sendSyncDone(): void {
  LOG.d(TAG, 'sendSyncDone()');
  cloud.syncDone = true;
  broadcast({ type: constants.SYNC_COMPLETED });
}
