import { send } from '../../core/bus.ts';
import { LOG } from '../../core/log.ts';
import { reportException } from '../../core/namespace.ts';
import { NOTIFICATIONS } from '../../device/notices/index.ts';
import { DATASTORE } from '../../store/datastore.ts';
import { storedRecord, type CallListType, type CallLogItem } from './entry.ts';
import { newestFirst } from './compare.ts';

export const TAG = 'CallLogs';
export const listTypes = ['INCOMING', 'OUTGOING', 'MISSED'] as const;

/** Each newest first. A list is replaced, never edited. */
export const lists: Record<CallListType, readonly CallLogItem[]> = { INCOMING: [], OUTGOING: [], MISSED: [] };

/** The lists whose last request has failed. */
export const failedLists = new Set<CallListType>();

/** The sessions that are being deleted. The user sees them no more, unless the server refuses. */
export const leaving = new Set<string | undefined>();

export const missed = {
  /** What the badge says. */
  count: 0,
  /** The time of the newest call that has been counted, in ms. */
  countedUntil: 0,
  /** Until the first answer: what was missed while the app didn't run raises no notice. */
  isStarting: true,
  /** Whether the history is on the screen, with its calls and not the mailbox. */
  isWatched: false,
};

export function allCalls(): CallLogItem[] {
  return newestFirst(listTypes.flatMap((type) => lists[type]));
}

export function storeList(type: CallListType): Promise<void> {
  return DATASTORE.populateCallHistory(type, lists[type].map(storedRecord));
}

/** Sets the number of unseen missed calls. With names, only these callers' notices go; without, at 0, all. */
export function setCallHistoryCount(count: number, names?: readonly string[]): void {
  missed.count = count;
  LOG.d(TAG, `setCallHistoryCount(${count})`);
  if (count === 0) markAllSeen();
  send('updateBadgeCount', { badgeName: 'callHistory' });
  if (names) for (const name of names) NOTIFICATIONS.clearMissed(name);
  else if (count === 0) NOTIFICATIONS.clearMissed();
}

/** Marks the missed calls as seen, on the device too: otherwise the next start would count them again. */
function markAllSeen(): void {
  const unread = lists.MISSED.filter((call) => call.unread);
  for (const call of unread) call.unread = false;
  if (unread.length > 0) storeList('MISSED').catch(reportException);
}
