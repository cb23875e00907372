import { neighbours } from '../../neighbours.ts';
import { DAVAVASERVICE } from '../../meet/service/index.ts';

function isDavavaMeeting(): boolean {
  const { MEET_MODEL } = neighbours;
  return MEET_MODEL !== null && MEET_MODEL.meetType() === MEET_MODEL.DAVAVA_MEET;
}

export function isMeetingVoiceActive(): boolean {
  return isDavavaMeeting() && DAVAVASERVICE.isVoipActive();
}

/** A meeting and a call don't share the microphone. */
export function blockMeetingVoice(on: boolean): void {
  if (isDavavaMeeting()) DAVAVASERVICE.blockVoip(on);
}
