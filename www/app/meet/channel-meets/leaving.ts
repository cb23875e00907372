import { LOG } from '../../core/log.ts';
import { nullFunc } from '../../core/namespace.ts';
import { meetConstants as kinds } from '../meets/constants.ts';
import { isGone, tellServerError } from '../meets/failures.ts';
import { idOf, joinAnswerOf, TAG, type MeetId } from '../meets/record.ts';
import { meetState as state } from '../meets/state.ts';
import { DAVAVASERVICE } from '../service/index.ts';
import { announce, clearActive } from './active.ts';
import { getMeets, onMeetEnded } from './list.ts';

/** Leaves a meet: without an id, the active one. The user is out at once; the server hears of it afterwards. */
export async function leaveMeet(id?: MeetId | null, connectionLost = false): Promise<void> {
  const meetId = String(id ?? state.active?.meetId ?? '');
  const personalId = joinAnswerOf(state.meets.get(meetId))?.personalId;
  if (personalId) state.leaving.add(meetId);
  clearActive(meetId, { connectionLost });
  onMeetLeft({ meetId });
  if (personalId) await DAVAVASERVICE.removeUserFromMeet(meetId, personalId);
}

/** The user has left a meet. The server also says so when another of their clients has left. */
export function onMeetLeft(record: unknown): void {
  const meetId = idOf(record);
  if (!state.isStarted || (state.kind === kinds.ZEB_MEET && !state.leaving.has(meetId))) return;
  announce({ type: kinds.LEFT_MEET, meet: state.meets.get(meetId) ?? { meetId } });
  clearActive(meetId);
  state.leaving.delete(meetId);
}

/**
 * Ends a meet for everybody. If the server refuses, the user is out of it all the same, and the meet comes back into
 * the list.
 */
export async function endMeet(id: MeetId): Promise<void> {
  const meetId = String(id);
  const personalId = joinAnswerOf(state.meets.get(meetId))?.personalId;
  onMeetEnded({ meetId });
  try {
    await DAVAVASERVICE.endMeet(meetId);
  } catch (error) {
    if (isGone(error)) return;
    LOG.e(TAG, `The meet ${meetId} was not ended: ${error}`);
    tellServerError(error);
    if (personalId) await DAVAVASERVICE.removeUserFromMeet(meetId, personalId).catch(nullFunc);
    await getMeets(true).catch(nullFunc);
    throw error;
  }
}
