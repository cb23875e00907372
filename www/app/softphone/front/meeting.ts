import { DAVAVASERVICE } from '../../meet/service/index.ts';
import { MEET_MODEL } from '../../meet/channel-meets/index.ts';

function isDavavaMeeting(): boolean {
  return MEET_MODEL.meetType() === MEET_MODEL.DAVAVA_MEET;
}

export function isMeetingVoiceActive(): boolean {
  return isDavavaMeeting() && DAVAVASERVICE.isVoipActive();
}

/** A meeting and a call don't share the microphone. */
export function blockMeetingVoice(on: boolean): void {
  if (isDavavaMeeting()) DAVAVASERVICE.blockVoip(on);
}
