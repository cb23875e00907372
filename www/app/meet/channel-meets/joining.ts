import { post, send } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { format, nullFunc } from '../../core/namespace.ts';
import { alt } from '../../core/tracing/usage-metrics.ts';
import { NOTIFICATIONS } from '../../device/notices/index.ts';
import { createNotificationDialog } from '../../widgets/notices/banners.ts';
import { autoDismissToast } from '../../widgets/notices/notices.ts';
import { LOGO } from '../channels/constants.ts';
import { starterFor, startOnce, type Begun } from '../meets/start-once.ts';
import { meetConstants as kinds } from '../meets/constants.ts';
import { tellServerError } from '../meets/failures.ts';
import { invite } from '../meets/inviting.ts';
import { joinOnce, requestJoin } from '../meets/join-once.ts';
import {
  idOf,
  joinAnswerOf,
  TAG,
  type Invitee,
  type JoinAnswer,
  type MeetId,
  type MeetRecord,
} from '../meets/record.ts';
import { isAwaited, knownMeet, meetState as state } from '../meets/state.ts';
import { storedMeetId } from '../meets/stored.ts';
import { DAVAVASERVICE } from '../service/index.ts';
import { announce, isMeetActiveMeet, onMeetJoined } from './active.ts';
import { checkGone, getMeetDetails, getMeets, onMeetStarted, poll, takesNews } from './list.ts';
import {
  checkBrowser,
  handToHost,
  isServiceKind,
  joinServiceMeet,
  runsOutside,
  warnOfCall,
} from './service-meet.ts';

// The ways into a meet: starting one, being invited, joining, and coming back after a restart.

/** In ms. */
const LONG_TOAST = 4000;

/** For a request that the user has asked for: tells them of its failure, and passes it on. */
export function failing(meetId: string): (error: unknown) => never {
  return (error) => {
    if (!checkGone(error, meetId)) tellServerError(error);
    throw error;
  };
}

function isInAnother(meetId: string): boolean {
  return [state.active, state.joining].some((other) => other && other.meetId !== meetId);
}

export async function joinMeet(id: MeetId): Promise<JoinAnswer | undefined> {
  const meetId = String(id);
  checkBrowser();
  if (isServiceKind()) warnOfCall();
  if (isServiceKind() && runsOutside()) return void handToHost(meetId);
  if (isInAnother(meetId)) {
    autoDismissToast(Locale.S.NoMultipleMeets);
    throw new Error('The user is in another meet');
  }
  if (state.active?._joinResp) {
    kivo.app.meetView?.toggleMinimise(false);
    send('meetVisibilityChanged', { isVisible: true });
    return joinAnswerOf(state.active);
  }
  const meet = knownMeet(state, meetId);
  NOTIFICATIONS.clearMeetInvite(meetId);
  if (isServiceKind()) return void joinServiceMeet(meetId);
  return joinOnce(state, meetId, () => joinConference(meet).catch(failing(meetId)));
}

async function joinConference(meet: MeetRecord): Promise<JoinAnswer> {
  await getMeetDetails(meet.meetId);
  const answer = (meet._joinResp = await requestJoin(state, meet, true));
  onMeetJoined(meet.meetId);
  void poll(meet);
  return answer;
}

export async function rejoinMeet(meetId: MeetId): Promise<JoinAnswer> {
  const meet = knownMeet(state, meetId);
  const answer = await requestJoin(state, meet, true).catch(failing(meet.meetId));
  // The user may have left meanwhile.
  if (state.active !== meet) return answer;
  meet._joinResp = answer;
  void poll(meet);
  return answer;
}

const begin = starterFor(state, () => getMeets(true));

export async function startZeb(
  title = '',
  participants: readonly Invitee[] = [],
  begun: Begun = {},
): Promise<void> {
  checkBrowser();
  kivo.logCheckpoint(alt.checkpoint.QuilloMeetCreated);
  const create = () =>
    begin(title, () => DAVAVASERVICE.startMeet(title)).catch((error: unknown) => {
      tellServerError(error);
      throw error;
    });
  await startOnce(state, begun, participants, create, enter, addParticipants);
}

async function enter(meetId: string): Promise<void> {
  if (isMeetActiveMeet(meetId)) return;
  // Without a first list, notifications are ignored.
  if (!state.isStarted) await getMeets(true).catch(failing(meetId));
  await onMeetStarted({ meetId }).catch(failing(meetId));
  if (await joinStarted(meetId)) return;
  post('showPage', { pageName: 'quillo', initMsg: { showTab: 'davavahome' } });
}

/** Joins a meet that the user has just started. Returns whether they are in it, or on the way there. */
async function joinStarted(meetId: string): Promise<boolean> {
  if (isInAnother(meetId)) {
    autoDismissToast(Locale.S.NoMultipleMeetsButMeetCreated, LONG_TOAST);
    return false;
  }
  try {
    await joinMeet(meetId);
    return true;
  } catch (error) {
    LOG.w(TAG, `The new meet was not joined: ${error}`);
    return false;
  }
}

export async function addParticipants(id: MeetId, users: readonly Invitee[]): Promise<void> {
  const { meetId } = knownMeet(state, id);
  await invite(meetId, users).catch(failing(meetId));
}

export async function onMeetInviteReceived(record: unknown): Promise<void> {
  const meetId = idOf(record);
  if (!(await takesNews())) return;
  const meet = await getMeetDetails(meetId);
  if (meet.leader === true) return;
  const { meetName = '' } = meet;
  const { DavavaMeetInviteNotif, Join, DavavaMsgMeet404 } = Locale.S;
  announce({ type: kinds.MEET_INVITE, meet });
  NOTIFICATIONS.notifyMeetStarted(meet);
  createNotificationDialog({
    about: meetId,
    isDue: () => isAwaited(state, meetId),
    title: meetName,
    text: format(DavavaMeetInviteNotif, meetName),
    imgSrc: LOGO,
    goText: Join,
    callback: () =>
      state.meets.has(meetId) ? joinMeet(meetId).catch(nullFunc) : autoDismissToast(DavavaMsgMeet404),
    dismissButton: true,
    okEnabled: !state.active || isMeetActiveMeet(meetId),
  });
}

/**
 * Brings the user back into their meet after a restart. The stored entry may also name an ad-hoc conference, or a meet
 * that is over.
 */
export async function restoreMeet(): Promise<void> {
  const meetId = await storedMeetId();
  // The login doesn't wait for the first list.
  if (meetId && !state.isStarted) await getMeets(true).catch(nullFunc);
  if (state.meets.has(meetId)) await joinMeet(meetId).catch(nullFunc);
}

export function resumePoll(): void {
  if (state.active && joinAnswerOf(state.active)) void poll(state.active);
}
