import { build } from '../../core/build.ts';
import { post } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { format } from '../../core/namespace.ts';
import { slots } from '../../core/slots.ts';
import { codes } from '../../server/socket/codes.ts';
import { WSP } from '../../server/socket/index.ts';
import { autoDismissToast } from '../../widgets/notices/notices.ts';
import { useJsSdk } from '../channels/open.ts';
import { meetConstants as kinds } from '../meets/constants.ts';
import type { MeetNews } from '../meets/news.ts';
import { TAG, type MeetId, type MeetRecord } from '../meets/record.ts';
import { meetState as state } from '../meets/state.ts';
import { forgetJoin } from '../meets/status-poll.ts';
import { clearStored, holdOffScreenSaver, storeActive } from '../meets/stored.ts';

// The one meet that the user is in.

export function announce(news: MeetNews): void {
  post(kinds.CHANGE, news);
}

export function getActiveMeet(): MeetRecord | undefined {
  return state.active;
}

export function isActiveMeet(): boolean {
  return state.active !== undefined;
}

export function isMeetActiveMeet(meetId: MeetId): boolean {
  return state.active?.meetId === String(meetId);
}

export function onMeetJoined(meetId: MeetId): void {
  const meet = state.meets.get(String(meetId));
  if (!meet) return LOG.w(TAG, `onMeetJoined() there is no meet ${meetId}`);
  if (state.kind === kinds.DAVAVA_MEET) meet._joinResp = true;
  setActive(meet);
  showMeetPage(true);
  announce({ type: kinds.JOINED_MEET, meet });
}

export function clearActive(meetId: string, { hasEnded = false, connectionLost = false } = {}): void {
  const meet = state.active;
  if (meet?.meetId !== meetId) return LOG.d(TAG, `The meet ${meetId} is not the active one`);
  const { MeetEnded, DavavaMeetLostConnection } = Locale.S;
  if (hasEnded) autoDismissToast(format(MeetEnded, meet.meetName ?? ''));
  if (connectionLost || WSP.getStatus() !== codes.WSP_Success) {
    autoDismissToast(DavavaMeetLostConnection);
    announce({ type: kinds.LEFT_MEET, meet });
  }
  forgetJoin(meet);
  setActive(undefined);
  showMeetPage(false);
}

/** Leaves the active meet without a word to the server. */
export function clearMeet(): void {
  if (!state.active) return;
  if (state.kind === kinds.DAVAVA_MEET && !useJsSdk() && slots.PLATFORM_PLUGIN) {
    slots.PLATFORM_PLUGIN.davavaLeaveMeet();
    // The SDK reports that it has left. Android's doesn't know this call: its room closes with its view.
    if (!build.android) return;
  }
  clearActive(state.active.meetId);
  announce({ type: kinds.MEETS_REFRESHED });
}

function setActive(meet: MeetRecord | undefined): void {
  state.active = meet;
  if (state.kind === kinds.DAVAVA_MEET) {
    // Tells a page around the app that the room has the microphone.
    if (build.browser) Object.assign(globalThis, { internetAudioInProgress: meet !== undefined });
    return;
  }
  if (!meet) return clearStored();
  holdOffScreenSaver();
  storeActive(meet.meetId);
}

function showMeetPage(show: boolean): void {
  kivo.app.mainView?.sendMessage({ name: 'showMeetPage', show });
}
