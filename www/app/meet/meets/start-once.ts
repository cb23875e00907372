import { entriesAtServer } from '../../server/lost-answers.ts';
import { detailsOf, listOf } from './details.ts';
import { idOf, isExpired, type Invitee, type MeetRecord } from './record.ts';
import type { MeetBook } from './state.ts';

/**
 * One form's attempts to start a meet. If the meet exists but a later step has failed, the next attempt goes on with
 * it.
 */
export interface Begun {
  meetId?: string;
  isUnderWay?: boolean;
  /** The people named in the latest press, which may come while the start is still under way. */
  invitees?: readonly Invitee[];
  /** Whether the meet was known at the end of the last attempt. If it has gone since, it has ended. */
  isListed?: boolean;
}

export async function startOnce(
  { meets }: MeetBook,
  begun: Begun,
  invitees: readonly Invitee[],
  create: () => Promise<string>,
  enter: (meetId: string) => Promise<void>,
  invite: (meetId: string, users: readonly Invitee[]) => Promise<void>,
): Promise<void> {
  begun.invitees = invitees;
  if (begun.isUnderWay) throw new Error('The meet is being started already');
  begun.isUnderWay = true;
  try {
    const { meetId = '', isListed } = begun;
    const isOver = isListed && !meets.has(meetId);
    if (!meetId || isOver) begun.meetId = await create();
    await enter(begun.meetId!);
    if (begun.invitees.length > 0) await invite(begun.meetId!, begun.invitees);
  } finally {
    Object.assign(begun, { isUnderWay: false, isListed: meets.has(begun.meetId ?? '') });
  }
}

/**
 * Starts meets and returns their ids. If the answer got lost, the meet that has begun is found and not started twice.
 */
export function starterFor(book: MeetBook, refresh: () => Promise<MeetRecord[]>) {
  const own = entriesAtServer<{ id: string; name: string | undefined; isLed: boolean }>(
    () =>
      listOf(book)
        .filter((meet) => !isExpired(meet))
        .map(({ meetId, meetName, leader }) => ({ id: meetId, name: meetName, isLed: leader === true })),
    // Only details tell who leads a meet. Without them, it counts as somebody else's.
    async () => Promise.allSettled((await refresh()).map(({ meetId }) => detailsOf(book, meetId))),
    ({ name, isLed }) => `${name} ${isLed}`,
  );
  return async (name: string, request: () => Promise<unknown>): Promise<string> => {
    const wanted = { name, isLed: true };
    const { id } = await own.make({ id: '', ...wanted }, async () => {
      const meetId = idOf(await request());
      if (!meetId) throw new Error('The answer names no meet');
      return { id: meetId, ...wanted };
    });
    return id;
  };
}
