import { Locale } from '../../core/locale.ts';
import { showToast } from '../../widgets/dialogs/ok-dialogs.ts';
import { meetConstants } from '../meets/constants.ts';
import type { MeetId } from '../meets/record.ts';
import { meetState as state } from '../meets/state.ts';
import { clearMeet, getActiveMeet, isActiveMeet, isMeetActiveMeet, onMeetJoined } from './active.ts';
import { addParticipants, joinMeet, onMeetInviteReceived, rejoinMeet, startZeb } from './joining.ts';
import { endMeet, leaveMeet, onMeetLeft } from './leaving.ts';
import { getMeetDetails, getMeets, meetQuery, onMeetEnded, onMeetStarted, onStart } from './list.ts';
import * as meetCall from './meet-call.ts';
import { davavaMeetSelectParticipants } from './select-participants.ts';
import { isHeardInRoom, runsOutside, terminateCurrent, terminateMeet } from './service-meet.ts';

/** The meets of the team channels, the one that the user is in, and its call. It tells of changes as "zeb-change". */
export const MEET_MODEL = {
  ...meetConstants,
  /** On these hosts the collaboration service's own meets run outside the app. */
  get ExternalBrowserMeets(): boolean {
    return runsOutside();
  },
  meetType: () => state.kind,
  setMeetType(kind: string | undefined): void {
    state.kind = kind === meetConstants.ZEB_MEET ? kind : meetConstants.DAVAVA_MEET;
  },

  onStart,
  getMeets,
  getMeetDetails,
  meetQuery,
  getNumberOfMeets: (): number => state.meets.size,
  getMeetStatus: (meetId: MeetId) => state.meets.get(String(meetId))?._zebDetailsResp?.meetingstatus,
  isStarted: (_meetId?: MeetId): boolean => true,

  startZeb,
  addParticipants,
  joinMeet,
  rejoinMeet,
  leaveMeet,
  endMeet,
  clearMeet,
  terminateCurrent,
  terminateMeet,
  davavaMeetSelectParticipants,
  getActiveMeet,
  isActiveMeet,
  isMeetActiveMeet,
  isHeardInRoom,

  onMeetStarted,
  onMeetInviteReceived,
  onMeetJoined,
  onMeetLeft,
  onMeetEnded,

  ...meetCall,
  pellicAppMissing: (): void => void showToast(Locale.S.PellicAppMissing, Locale.S.PellicNotFound),
};
