import { DAVAVASERVICE } from '../service/index.ts';
import { readJoin, type JoinAnswer, type MeetRecord } from './record.ts';
import type { MeetBook } from './state.ts';

/** One join at a time. Who asks for the same meet meanwhile shares its outcome. */
export function joinOnce(
  book: MeetBook,
  meetId: string,
  join: () => Promise<JoinAnswer>,
): Promise<JoinAnswer> {
  if (book.joining && book.joining.meetId !== meetId) {
    return Promise.reject(new Error('Another meet is being joined'));
  }
  book.joining ??= { meetId, answer: join().finally(() => (book.joining = undefined)) };
  return book.joining.answer;
}

export async function requestJoin(
  book: MeetBook,
  meet: MeetRecord,
  mobileView: boolean,
): Promise<JoinAnswer> {
  const answer = readJoin(await DAVAVASERVICE.joinMeet(meet.meetId, null, null, mobileView));
  if (book.meets.get(meet.meetId) !== meet) throw new Error(`The meet ${meet.meetId} has ended`);
  return answer;
}
