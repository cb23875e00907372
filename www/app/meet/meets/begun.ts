import { nullFunc } from '../../core/namespace.ts';
import { DAVAVASERVICE } from '../service/index.ts';
import { idOf, readMeets } from './record.ts';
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

/** Answers the id. Where only the answer was lost, the meet goes on: a second try would begin another. */
export async function begin(
  { meets }: MeetBook,
  ...[title, adhoc, audio, web]: Parameters<typeof DAVAVASERVICE.startMeet>
): Promise<string> {
  const before = [...meets.keys()];
  try {
    return idOf(await DAVAVASERVICE.startMeet(title, adhoc, audio, web));
  } catch (failure) {
    const request = adhoc ? DAVAVASERVICE.getAdhocMeets() : DAVAVASERVICE.getMeets();
    const listed = await request.then(readMeets).catch(() => []);
    for (const { meetId, meetName } of listed) {
      if (meetName !== title || before.includes(meetId)) continue;
      const { leader } = Object(await DAVAVASERVICE.getMeetDetails(meetId).catch(nullFunc));
      if (leader === true) return meetId;
    }
    throw failure;
  }
}
