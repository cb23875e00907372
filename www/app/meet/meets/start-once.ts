import { entriesAtServer } from '../../server/lost-answers.ts';
import { detailsOf, listOf } from './details.ts';
import { idOf, isExpired, type Invitee, type MeetRecord } from './record.ts';
import type { MeetBook } from './state.ts';

/** What the presses of one form have begun. Where a start fails halfway, the next one goes on with its meet. */
export interface Begun {
  meetId?: string;
  isUnderWay?: boolean;
  /** Whom the last press has named. It may come while the start of an earlier one is still under way. */
  invitees?: readonly Invitee[];
  /** The book had it when the last start was over: without it there, the meet has ended. */
  isListed?: boolean;
}

export async function startOnce(
  { meets, ended }: MeetBook,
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
    const isOver = ended.has(meetId) || (isListed && !meets.has(meetId));
    if (!meetId || isOver) begun.meetId = await create();
    await enter(begun.meetId!);
    if (begun.invitees.length > 0) await invite(begun.meetId!, begun.invitees);
  } finally {
    Object.assign(begun, { isUnderWay: false, isListed: meets.has(begun.meetId ?? '') });
  }
}

/** Starts meets and answers their ids. One that has begun although its answer got lost isn't started twice. */
export function starterFor(book: MeetBook, refresh: () => Promise<MeetRecord[]>) {
  const own = entriesAtServer<{ id: string; name: string | undefined; isLed: boolean }>(
    () =>
      listOf(book)
        .filter((meet) => !isExpired(meet))
        .map(({ meetId, meetName, leader }) => ({ id: meetId, name: meetName, isLed: leader === true })),
    // Only details tell who leads a meet. One that has none of them is somebody else's.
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
