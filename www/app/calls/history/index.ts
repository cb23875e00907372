import { Messenger, post, send, type Message } from '../../core/bus.ts';
import { LOG } from '../../core/log.ts';
import { nullFunc } from '../../core/namespace.ts';
import { settings } from '../../core/settings/tree.ts';
import { makeTimeLoggingFunc } from '../../core/tracing/durations.ts';
import { user } from '../../server/user/state.ts';
import { DATASTORE } from '../../store/datastore.ts';
import { isWaitingForDirectory } from '../waiting-for-directory.ts';
import { deleteAllCallLogs, deleteCallLogs } from './deletion.ts';
import { CallLogItem, handOut, type CallListType } from './entry.ts';
import {
  allCalls,
  failedLists,
  leaving,
  lists,
  listTypes,
  missed,
  setCallHistoryCount,
  TAG,
} from './lists.ts';
import {
  fetchAllCallLogs,
  fetchAllCallLogsForDelete,
  fetchCallLogs,
  fetchEndedCall,
  followDeletion,
  sharedOperationSettled,
} from './sync.ts';

export type { CallListType, CallLogItem };

/** The user's calls of this month and the two before it. All that it gives are copies. */
export const CALL_LOGS = {
  INCOMING: 'INCOMING',
  OUTGOING: 'OUTGOING',
  MISSED: 'MISSED',
  // Kinds of items that other lists mix with calls.
  NOTIF_VM: 'NOTIF_VM',
  NOTIF_MISS_CALL: 'NOTIF_MISS_CALL',

  onStart: makeTimeLoggingFunc(onStart, 'CALL_LOGS.onStart()'),
  startSync,
  fetchAllCallLogs,
  fetchCallLogs,
  fetchEndedCall,
  fetchAllCallLogsForDelete,
  followDeletion,
  /** Whether the last request for this list has failed; without a type, for any. */
  hasFailed: (type?: CallListType): boolean => (type ? failedLists.has(type) : failedLists.size > 0),

  /** Missed calls that the user hasn't looked at. */
  getCallHistoryCount: (): number => missed.count,
  setCallHistoryCount,
  phonecallhistoryOpen(isOpen: boolean): void {
    missed.isWatched = isOpen;
  },

  getAllCallLogs,
  getCallLogsByType: (type: CallListType): CallLogItem[] =>
    isWaitingForDirectory() || !Object.hasOwn(lists, type) ? [] : shown(lists[type]),
  getCallById,
  updateContacts,

  clearCallLogs,
  deleteCallLogs,
  deleteAllCallLogs,
} as const;

/** `clean`: for another user, or another server. */
async function onStart(clean = false): Promise<void> {
  Messenger.addAppMessageListenerFunc(followDirectory);
  failedLists.clear();
  const { teamworkMode } = user.account;
  const isEmpty = clean || teamworkMode;
  missed.isStarting = !teamworkMode;
  missed.countedUntil = isEmpty ? 0 : Number(settings.callHistoryTS) || 0;
  const stored = isEmpty ? {} : await DATASTORE.getAllCallHistory();
  for (const type of listTypes) lists[type] = stored[type]?.map((record) => new CallLogItem(record)) ?? [];
  setCallHistoryCount(lists.MISSED.filter(({ unread }) => unread).length);
}

async function startSync(_throttle?: boolean): Promise<void> {
  LOG.d('SYNC', 'callLogsModel sync START');
  await fetchAllCallLogs(true);
  LOG.d('SYNC', 'callLogsModel sync COMPLETED');
}

const shown = (calls: readonly CallLogItem[]): CallLogItem[] =>
  calls.filter(({ sessionUuid }) => !leaving.has(sessionUuid)).map(handOut);

/** Newest first. */
function getAllCallLogs(): CallLogItem[] {
  const isWaiting = isWaitingForDirectory();
  post('showCallLogsSpinner', { value: isWaiting });
  return isWaiting ? [] : shown(allCalls());
}

function getCallById(sessionUuid: string): CallLogItem | undefined {
  const call = isWaitingForDirectory()
    ? undefined
    : allCalls().find((each) => each.sessionUuid === sessionUuid);
  return call && handOut(call);
}

function followDirectory(message: Message): void {
  if (message.name !== 'contactsmodel' || message.type !== 'syncdone') return;
  sharedOperationSettled().then(updateContacts, nullFunc);
}

/** Names the callers whom the directory has come to know. */
function updateContacts(): void {
  let named = 0;
  for (const call of listTypes.flatMap((type) => lists[type])) {
    const contact = !call.contactId && call.getContact();
    if (!contact) continue;
    Object.assign(call, { contact, contactId: contact.id });
    named++;
  }
  if (named === 0) return;
  LOG.d(TAG, `updateContacts() found the contacts of ${named} calls`);
  send('callLogsUpdated');
}

async function clearCallLogs(): Promise<void> {
  await DATASTORE.getInitPromise();
  await DATASTORE.clean('call_history');
  for (const type of listTypes) lists[type] = [];
}
