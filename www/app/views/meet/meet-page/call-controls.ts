import { PHONE } from '../../../calls/dial/phone.ts';
import { CALLS } from '../../../calls/index.ts';
import { HOLD_STATE } from '../../../calls/model/constants.ts';
import { unattended } from '../../../calls/ui/actions/selection.ts';
import { CALL_UI } from '../../../calls/ui/index.ts';
import { send } from '../../../core/bus.ts';
import { IS_DESKTOP_CLIENT } from '../../../core/platform.ts';
import { MEET_MODEL } from '../../../meet/channel-meets/index.ts';
import { STATUS } from '../../../presence/status/index.ts';
import { AudioPaths, lineFlags } from '../../../softphone/constants.ts';
import { PSP } from '../../../softphone/index.ts';
import { isSameId } from '../../../server/user/numbers/destination-record.ts';
import { USER } from '../../../server/user/index.ts';

// What the meeting screen knows of the user's calls, and does to them.

export function callFacts() {
  const awaited = MEET_MODEL.getCaptureNextCall() ? 'awaited' : 'none';
  const isSpeakerSwitched = IS_DESKTOP_CLIENT
    ? PSP.isSpeakerMuted()
    : PSP.getAudioPath() === AudioPaths.SPEAKER;
  const call = MEET_MODEL.getCallSession();
  return {
    meetCall: call ? 'running' : awaited,
    isBusy: CALL_UI.isCallActive() || PHONE.phoneIsInUse(),
    sendsToVoicemail: sendsToVoicemail(),
    allowsKeypad: CALL_UI.getKeypadState().allowed,
    allowsHandOff: CALLS.isHandOffAllowed(call?.getFirstSession(), call),
    showsCalls: CALL_UI.showCallViews(),
    softphone: PSP.isActiveCall() ? { isMuted: PSP.isMicMuted(), isSpeakerSwitched } : undefined,
  } as const;
}

function sendsToVoicemail(): boolean {
  const mailbox = USER.destinations?.find(({ type }) => type === 'Voicemail');
  return Boolean(
    STATUS.getCurrentStatus()?.destinationIds?.destinationId?.some((id) => isSameId(id, mailbox?.id)),
  );
}

export function toggleMute(then: () => void): void {
  unattended(CALL_UI.doToggleMute().then(then));
}

export function toggleSpeaker(then: () => void): void {
  unattended((IS_DESKTOP_CLIENT ? CALL_UI.doToggleMuteSpeaker() : CALL_UI.doToggleSpeakerphone()).then(then));
}

/** Opens the keypad. A phone's is a part of the call's screen. */
export function openKeypad(anchor: HTMLElement): void {
  if (!IS_DESKTOP_CLIENT) CALL_UI.showView(CALL_UI.CALL_VIEW.ACTIVE);
  CALL_UI.onKeypadBtnClick(IS_DESKTOP_CLIENT ? anchor : undefined);
}

export function handOff(): void {
  const call = MEET_MODEL.getCallSession();
  if (call) CALL_UI.doHandOff(call, call.getFirstSession());
  else send('handoffBtnClick', { msg: { isEnable: true } });
}

/** Whether the device's own line has taken the microphone from the meet's call. */
export function hasLostVoice(): boolean {
  return MEET_MODEL.isMeetCall() && PSP.isActiveCall() && !(PSP.getCallStates() & lineFlags.FLAG_RINGING);
}

/**
 * Resumes the softphone's call after another one has held it: the meeting's screen has no button for that. At a desk
 * phone, the hold may be its user's own.
 */
export function resumeAfterCall(): void {
  const call = MEET_MODEL.getCallSession();
  const isHeld = call?.pspCall && !call.endedHere && call.holdState === HOLD_STATE.LOCAL_HOLD;
  if (isHeld && CALLS.currentCalls.length === 1) unattended(CALL_UI.doToggleHold(call));
}
