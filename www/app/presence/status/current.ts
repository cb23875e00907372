import { build } from '../../core/build.ts';
import { Messenger } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { nullFunc } from '../../core/namespace.ts';
import { slots } from '../../core/slots.ts';
import { alt } from '../../core/tracing/usage-metrics.ts';
import { ServerCopy } from '../../server/server-copy.ts';
import { pause } from '../../core/utils/waiting.ts';
import { checkHasResult } from '../../server/errors.ts';
import { answerTo } from '../../server/ahead.ts';
import { untilDone } from '../../server/leaving.ts';
import { SERVICES } from '../../server/services/index.ts';
import { keep } from '../../store/keep.ts';
import { followChange } from './effects.ts';
import { refreshMenu } from './list.ts';
import { REPLACED, StatusQueue } from './queue.ts';
import { readStatus, TAG, type DynamicStatus } from './record.ts';
import {
  correctForwardStatusDestinations,
  namesRemoteExtension,
  reconcileRemoteExtension,
} from './repair.ts';
import { replaceInList, statuses } from './state.ts';

/**
 * After `QUICK_TRIES` failures in a row, the app waits `REST` ms before it sends a status that the user hasn't chosen.
 */
const QUICK_TRIES = 3;
const REST = 180_000;

let attempts = 0;
let rest: AbortController | undefined;
const atServer = new ServerCopy<unknown>();
const queue = new StatusQueue(send, ({ id }) => id === statuses.current?.id);

export async function fetchCurrentStatus(noStore = false): Promise<DynamicStatus> {
  const answer = await atServer.read(() => answerTo(SERVICES.getCurrentStatus));
  const status = readStatus(checkHasResult<DynamicStatus>(answer));
  replaceInList(status.id, status);
  takeCurrent(status);
  correctForwardStatusDestinations(status.id);
  if (build.osx) refreshMenu();
  else Messenger.sendBroadcastMessage({ name: 'refreshStatus' });
  if (noStore !== true) void keep('CurrentStatus', status);
  return status;
}

export function takeCurrent(status: DynamicStatus): void {
  const before = statuses.current;
  // The user may have chosen it, also on another device. A retry for the last geofence crossing must not undo that.
  if (before && before.id !== status.id) {
    slots.BROWSER_PLUGIN?.forgetCrossing();
    statuses.previous = before;
  }
  statuses.current = status;
  statuses.currentIsKnown.resolve();
  followChange(status, before);
}

/** Sets the status that the user has chosen, without a delay. Resolves once the server has confirmed it. */
export function setCurrentStatus(status: DynamicStatus | null | undefined): Promise<void> {
  attempts = 0;
  slots.BROWSER_PLUGIN?.forgetCrossing();
  // A log out waits for the request, which would be lost.
  const outcome = untilDone(followWithStatus(status), { isSeveral: true });
  rest?.abort();
  return outcome;
}

/** Like `setCurrentStatus`, for a status that follows from something else. */
export function followWithStatus(status: DynamicStatus | null | undefined): Promise<void> {
  if (status?.id) return queue.request(status);
  LOG.e(TAG, `setCurrentStatus() invalid status: ${JSON.stringify(status)}`);
  return Promise.reject(new Error('A status without an id cannot be set'));
}

async function send(status: DynamicStatus): Promise<void> {
  if (!namesRemoteExtension(status) && attempts++ >= QUICK_TRIES) {
    rest = new AbortController();
    await pause(REST, rest.signal).catch(nullFunc);
    if (queue.isOvertaken) throw REPLACED;
  }
  await tellServer(status);
  attempts = 0;
}

async function tellServer(status: DynamicStatus): Promise<void> {
  kivo.logCheckpoint(alt.checkpoint.StatusChanged);
  if (namesRemoteExtension(status)) await reconcileRemoteExtension(status).catch(nullFunc);
  await atServer.change(SERVICES.setCurrentStatus(status.id!));
  await fetchCurrentStatus();
  statuses.previous = null;
}

/** The user has chosen in a Mac's menu, which knows only names. */
export async function setCurrentStatusTo(name: string): Promise<void> {
  if (!build.osx) return;
  const status = statuses.list.find((each) => each.name === name);
  if (status) await tellServer(status);
  else kivo.log(`------ setCurrentStatusTo - NO MATCH: ${name}`);
}

/** Sets the personal message. */
export async function setCurrentStatusIMInlineText(text: string): Promise<DynamicStatus> {
  kivo.logCheckpoint(alt.checkpoint.PersonalMsgChanged);
  await atServer.change(SERVICES.SetCurrentStatusIMInlineText(text));
  return fetchCurrentStatus();
}
