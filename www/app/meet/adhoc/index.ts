import type { CallV2 } from '../../calls/model/call.ts';
import { callWith } from '../meets/capture.ts';
import { adhocConstants } from '../meets/constants.ts';
import type { MeetId } from '../meets/record.ts';
import { adhocState as state } from '../meets/state.ts';
import { addParticipants, joinMeet, onMeetInviteReceived, onMeetJoined, startZeb } from './joining.ts';
import { getAdhocMeets, getMeetDetails, onMeetEnded, onMeetStarted, onStart } from './list.ts';
import { requestCallbackForMeet, setCaptureNextCall } from './taking-part.ts';

/** Conferences that somebody starts on the spot. It tells of changes as "zebcreate-change". */
export const ZEBCREATE_MODEL = {
  ...adhocConstants,
  meetType: () => adhocConstants.ZEB_ADHOCMEET,

  onStart,
  getAdhocMeets,
  getMeetDetails,
  getAdhocMeetStatus: (meetId: MeetId) => state.meets.get(String(meetId))?._zebDetailsResp?.meetingstatus,
  isStarted: (_meetId?: MeetId): boolean => true,

  startZeb,
  addParticipants,
  joinMeet,
  getActiveMeet: () => state.active,
  isActiveMeet: (): boolean => state.active !== undefined,
  isMeetActiveMeet: (meetId: MeetId): boolean => state.active?.meetId === String(meetId),

  onMeetStarted,
  onMeetInviteReceived,
  onMeetJoined,
  onMeetEnded,

  requestCallbackForMeet,
  setCaptureNextCall,
  /** Whether the next call is marked as the conference's. Stays true once a call has taken the mark. */
  getCaptureNextCall: (): boolean => state.captureId !== null,
  getCallSession: () => callWith(adhocConstants.ZEB_ADHOCMEET),
  isCallSession: (call: CallV2): boolean => call === callWith(adhocConstants.ZEB_ADHOCMEET),
};
