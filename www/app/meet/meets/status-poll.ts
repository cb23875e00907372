import { LOG } from '../../core/log.ts';
import { DAVAVASERVICE } from '../service/index.ts';
import { joinAnswerOf, readStatus, TAG, type Attendee, type MeetRecord } from './record.ts';
import type { MeetBook } from './state.ts';
import { safeAddress } from './web-address.ts';

/** In ms. */
const INTERVAL = 5000;
const RETRY = 15_000;

interface StatusWatcher {
  /** After every request. */
  onStatus(meetId: string, participants: Attendee[]): void;
  /** `isFirst` until a request has succeeded again. */
  onFailure(error: unknown, meetId: string, isFirst: boolean): void;
}

const failing = new WeakSet<MeetRecord>();

/** Asks for the meet's status now, and again while the meet is active or its status can't be had. It never fails. */
export async function pollStatus(book: MeetBook, meet: MeetRecord, watcher: StatusWatcher): Promise<void> {
  const { meetId } = meet;
  clearTimeout(meet.zebStatusTimeout);
  const address = safeAddress(meet._links?.details?.href ?? meet.status?.href);
  if (!address) return LOG.e(TAG, `The meet ${meetId} has no usable status address`);

  const [outcome] = await Promise.allSettled([
    DAVAVASERVICE.zebRequest(address, meet.personalId ?? joinAnswerOf(meet)?.personalId),
  ]);
  if (book.meets.get(meetId) !== meet) return;
  const pollIn = (delay: number) => {
    // Another request may have been answered meanwhile.
    clearTimeout(meet.zebStatusTimeout);
    meet.zebStatusTimeout = setTimeout(() => void pollStatus(book, meet, watcher), delay);
  };
  if (outcome.status === 'fulfilled') {
    meet._zebDetailsResp = readStatus(outcome.value);
    failing.delete(meet);
    if (book.active === meet) pollIn(INTERVAL);
  } else {
    const isFirst = !failing.has(meet);
    failing.add(meet);
    delete meet._zebDetailsResp;
    pollIn(RETRY);
    watcher.onFailure(outcome.reason, meetId, isFirst);
  }
  watcher.onStatus(meetId, meet._zebDetailsResp?._embedded.participants ?? []);
}

/** Forgets that the user was in the meet. */
export function forgetJoin(meet: MeetRecord): void {
  clearTimeout(meet.zebStatusTimeout);
  delete meet._joinResp;
  delete meet._zebDetailsResp;
}
