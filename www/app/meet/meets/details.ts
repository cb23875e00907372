import { NOTIFICATIONS } from '../../device/notices/index.ts';
import { DAVAVASERVICE } from '../service/index.ts';
import { readMeet, readMeets, type MeetRecord } from './record.ts';
import type { MeetBook } from './state.ts';

// How the server's lists and details get into a book.

export function listOf({ meets }: MeetBook): MeetRecord[] {
  return [...meets.values()].sort((a, b) => a.meetId.localeCompare(b.meetId, 'en', { numeric: true }));
}

/**
 * Adds the new meets of the server's list, and returns the ids of those that it lacks. A meet that began after the
 * request isn't among them.
 */
export async function takeList({ meets }: MeetBook, request: () => Promise<unknown>): Promise<string[]> {
  const known = [...meets.keys()];
  const listed = readMeets(await request());
  for (const meet of listed) {
    if (!meets.has(meet.meetId)) meets.set(meet.meetId, meet);
  }
  return known.filter((id) => !listed.some(({ meetId }) => meetId === id));
}

/** Merges a meet's details into its record. The object stays the same, as pending answers write to it. */
export async function detailsOf(book: MeetBook, meetId: string, force = false): Promise<MeetRecord> {
  const known = book.meets.get(meetId);
  if (known?._detailsResp && !force) return known;
  const details = readMeet(await DAVAVASERVICE.getMeetDetails(meetId), meetId);
  if (details.channelName) details.meetName = details.channelName;
  const meet = Object.assign(book.meets.get(meetId) ?? {}, details, { _detailsResp: details });
  book.meets.set(meetId, meet);
  return meet;
}

export function drop({ meets }: MeetBook, meetId: string): void {
  // A notice of it would lead nowhere.
  NOTIFICATIONS.clearMeetInvite(meetId);
  NOTIFICATIONS.clearAdhocMeetInvite(meetId);
  clearTimeout(meets.get(meetId)?.zebStatusTimeout);
  meets.delete(meetId);
}
