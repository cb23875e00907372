import type { JoinAnswer, MeetId, MeetRecord } from './record.ts';

/** What each of the two models keeps. */
export interface MeetBook {
  readonly meets: Map<string, MeetRecord>;
  /** The last list, which may be under way. */
  listing: Promise<void> | undefined;
  active: MeetRecord | undefined;
  joining: { meetId: string; answer: Promise<JoinAnswer> } | undefined;
  /** The id of the mark that waits for the call with the meet's voice (`capture.ts`). */
  captureId: number | string | null;
}

const emptyBook = (): MeetBook => ({
  meets: new Map(),
  listing: undefined,
  active: undefined,
  joining: undefined,
  captureId: null,
});

export const meetState = {
  ...emptyBook(),
  kind: 'ZEB_MEET' as 'ZEB_MEET' | 'DAVAVA_MEET',
  /** Notifications count once a list has come. */
  isStarted: false,
  /** The ids of meets that this client is leaving. */
  leaving: new Set<string>(),
};

export const adhocState = { ...emptyBook(), isOffered: false, isListed: false };

/** Whether an invitation is still due: the meet goes on, and the user is neither in it nor on the way there. */
export function isAwaited({ meets, active, joining }: MeetBook, meetId: string): boolean {
  return meets.has(meetId) && active?.meetId !== meetId && joining?.meetId !== meetId;
}

export function knownMeet(book: MeetBook, meetId: MeetId): MeetRecord {
  const meet = book.meets.get(String(meetId));
  if (!meet) throw new Error('No meet with this ID found');
  return meet;
}
