import { NOTIFICATIONS } from '../../device/notices/index.ts';
import { DAVAVASERVICE } from '../service/index.ts';
import { isGone } from './failures.ts';
import { readMeet, readMeets, startOf, type MeetRecord } from './record.ts';
import { isOwn, type MeetBook } from './state.ts';

// How the server's lists and details get into a book.

export function listOf({ meets }: MeetBook): MeetRecord[] {
  return [...meets.values()].sort((a, b) => a.meetId.localeCompare(b.meetId, 'en', { numeric: true }));
}

/**
 * Adds the meets that are new in the server's list, and returns the ids of those that are gone. A meet that began while
 * the list was under way isn't gone, and neither is the user's own as long as the server knows it: a list may lag.
 */
export async function takeList(book: MeetBook, request: () => Promise<unknown>): Promise<string[]> {
  const { meets, ended } = book;
  const known = [...meets.keys()];
  const endedBefore = [...ended];
  const listed = readMeets(await request());
  for (const meetId of endedBefore) ended.delete(meetId);
  for (const meet of listed) {
    const before = meets.get(meet.meetId);
    if (before ? isNext(book, before, meet) : !ended.has(meet.meetId)) meets.set(meet.meetId, meet);
  }
  const missing = known.filter((id) => !listed.some(({ meetId }) => meetId === id));
  const own = missing.find((id) => isOwn(book, id));
  const goesOn = own && (await DAVAVASERVICE.getMeetDetails(own).then(Boolean, (error) => !isGone(error)));
  return goesOn ? missing.filter((id) => id !== own) : missing;
}

/** Whether a later meet has got the id of one whose end this client has missed. */
function isNext(book: MeetBook, before: MeetRecord, told: MeetRecord): boolean {
  return !isOwn(book, told.meetId) && Number(startOf(told)) > Number(startOf(before));
}

/** Reads a meet's details into its record. That stays the same object, as answers that are under way land on it. */
export async function detailsOf(book: MeetBook, meetId: string, force = false): Promise<MeetRecord> {
  const known = book.meets.get(meetId);
  if (known?._detailsResp && !force) return known;
  const details = readMeet(await DAVAVASERVICE.getMeetDetails(meetId), meetId);
  if (book.ended.has(meetId)) throw new Error(`The meet ${meetId} has ended`);
  if (details.channelName) details.meetName = details.channelName;
  const before = book.meets.get(meetId);
  // Lists may write times in another way than details.
  const isLater = before?._detailsResp && isNext(book, before._detailsResp, details);
  const meet = Object.assign((!isLater && before) || {}, details, { _detailsResp: details });
  book.meets.set(meetId, meet);
  return meet;
}

export function drop({ meets }: MeetBook, meetId: string): void {
  // The system's notice of it would lead nowhere.
  NOTIFICATIONS.clearMeetInvite(meetId);
  NOTIFICATIONS.clearAdhocMeetInvite(meetId);
  clearTimeout(meets.get(meetId)?.zebStatusTimeout);
  meets.delete(meetId);
}
