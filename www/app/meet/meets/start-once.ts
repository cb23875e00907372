import type { MeetBook } from './state.ts';

/** What the presses of one form have begun. Where a start fails halfway, the next one goes on with its meet. */
export interface Begun {
  meetId?: string;
  isUnderWay?: boolean;
  /** The book had it when the last start was over: without it there, the meet has ended. */
  isListed?: boolean;
}

export async function startOnce(
  { meets, ended }: MeetBook,
  begun: Begun,
  create: () => Promise<string>,
  enter: (meetId: string) => Promise<void>,
): Promise<void> {
  if (begun.isUnderWay) throw new Error('The meet is being started already');
  begun.isUnderWay = true;
  try {
    const { meetId = '', isListed } = begun;
    const isOver = ended.has(meetId) || (isListed && !meets.has(meetId));
    if (!meetId || isOver) begun.meetId = await create();
    await enter(begun.meetId!);
  } finally {
    Object.assign(begun, { isUnderWay: false, isListed: meets.has(begun.meetId ?? '') });
  }
}
