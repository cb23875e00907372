import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { format, nullFunc, reportException } from '../../core/namespace.ts';
import { alt } from '../../core/tracing/usage-metrics.ts';
import { NOTIFICATIONS } from '../../device/notices/index.ts';
import { createNotificationDialog } from '../../widgets/notices/banners.ts';
import { starterFor, startOnce, type Begun } from '../meets/start-once.ts';
import { adhocConstants as kinds } from '../meets/constants.ts';
import { invite } from '../meets/inviting.ts';
import { joinOnce, requestJoin } from '../meets/join-once.ts';
import { idOf, type Invitee, type JoinAnswer, type MeetId } from '../meets/record.ts';
import { adhocState as state, isAwaited, knownMeet, meetState } from '../meets/state.ts';
import { holdOffScreenSaver, storeActive } from '../meets/stored.ts';
import { DAVAVASERVICE } from '../service/index.ts';
import { failing } from './errors.ts';
import { announce, getAdhocMeets, getMeetDetails, onMeetStarted, poll } from './list.ts';
import { bringIn } from './taking-part.ts';

/** In ms. Older invitations are stale: the server also delivers those from while the user was offline. */
const INVITATION_LIFE = 4 * 3_600_000;

const begin = starterFor(state, () => getAdhocMeets(true));

export async function startZeb(
  title = '',
  participants: readonly Invitee[] = [],
  adhoc = true,
  audio = true,
  web = true,
  begun: Begun = {},
): Promise<void> {
  kivo.logCheckpoint(alt.checkpoint.QuilloMeetCreated);
  const create = async () => {
    if (!state.isListed) await getAdhocMeets().catch(failing());
    return begin(title, () => DAVAVASERVICE.startMeet(title, adhoc, audio, web)).catch(failing());
  };
  await startOnce(state, begun, participants, create, enter, addParticipants);
}

async function enter(meetId: string): Promise<void> {
  if (state.active?.meetId === meetId) return;
  await onMeetStarted({ meetId }).catch(failing(meetId));
  await joinMeet(meetId);
}

export async function addParticipants(id: MeetId, users: readonly Invitee[]): Promise<void> {
  const { meetId } = knownMeet(state, id);
  await invite(meetId, users).catch(failing(meetId));
}

export function joinMeet(id: MeetId): Promise<JoinAnswer> {
  const meetId = String(id);
  NOTIFICATIONS.clearMeetInvite(meetId);
  NOTIFICATIONS.clearAdhocMeetInvite(meetId);
  return joinOnce(state, meetId, () => join(meetId).catch(failing(meetId)));
}

async function join(meetId: string): Promise<JoinAnswer> {
  const meet = await getMeetDetails(meetId);
  const answer = (meet._joinResp = await requestJoin(state, meet, false));
  onMeetJoined(meetId);
  void poll(meet);
  return answer;
}

export function onMeetJoined(meetId: MeetId): void {
  const meet = state.meets.get(String(meetId));
  if (!meet) return LOG.w('AdhocMeet', `onMeetJoined() there is no conference ${meetId}`);
  state.active = meet;
  holdOffScreenSaver();
  if (!meetState.active) storeActive(meet.meetId);
  bringIn(meet).catch(reportException);
}

export async function onMeetInviteReceived(notice: {
  meetId?: MeetId;
  timestamp?: number;
  inviterName?: string;
}) {
  const { timestamp, inviterName = '' } = notice;
  if (timestamp && Number(timestamp) + INVITATION_LIFE <= Date.now()) return;
  const meet = await getMeetDetails(idOf(notice));
  if (meet.leader === true) return;
  announce({ type: kinds.ADHOC_MEET_INVITE, meet });
  NOTIFICATIONS.notifyAdhocMeetStarted(meet);
  createNotificationDialog({
    about: meet.meetId,
    isDue: () => isAwaited(state, meet.meetId),
    title: meet.meetName,
    text: format(Locale.S.AdhocMeetInviteNotif, inviterName),
    imgSrc: 'meeting',
    goText: Locale.S.Join,
    callback: () => joinMeet(meet.meetId).catch(nullFunc),
    dismissButton: true,
    okEnabled: true,
  });
}

export function resumePoll(): void {
  const { active } = state;
  if (active?._joinResp && state.meets.has(active.meetId)) void poll(active);
}
