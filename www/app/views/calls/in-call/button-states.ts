import { HOLD_STATE } from '../../../calls/model/constants.ts';
import type { Features } from '../../../calls/ui/list/features.ts';

export type ButtonName =
  | 'meetApp'
  | 'adhoc'
  | 'video'
  | 'keypad'
  | 'end'
  | 'hold'
  | 'more'
  | 'mute'
  | 'conf'
  | 'handoff'
  | 'transfer'
  | 'speaker'
  | 'videoSrc'
  | 'outboundSpeaker'
  | 'answer'
  | 'audiosettings'
  | 'addCall'
  | 'collapse';

export interface ButtonState {
  enabled: boolean;
  /** Set only for buttons that stay down. */
  pressed?: boolean;
  /** Nothing shows, and the button's place stays free. */
  hidden?: boolean;
  /** The button only silences the ringing; nobody is turned away. */
  silences?: boolean;
}

/** All that the buttons of the primary call depend on. */
export interface ButtonFacts extends Features {
  holdState: number;
  isConference: boolean;
  isMeetingCall: boolean;
  hasAdhocMeeting: boolean;
  hasPhoneToAnswer: boolean;
  /** The call comes from a queue, and its ringing can only be silenced. */
  isAgents: boolean;
  isSilenced: boolean;
  isBrowser: boolean;
  isKeypadOpen: boolean;
  /** The device's own phone line has a call. */
  isPhoneBusy: boolean;
  /** What is known of a call of the app's own softphone. */
  softphone?:
    | { isMuted: boolean; isOnSpeaker: boolean; sendsVideo: boolean; sendsTones: boolean; cameras: number }
    | undefined;
}

export function buttonStates(facts: ButtonFacts): Record<ButtonName, ButtonState> {
  const { softphone, isMeetingCall, fConsult, fTransfer, fConference, fRetrieve, isPhoneBusy } = facts;
  const isHere = Boolean(softphone);
  const mayTransfer = fConsult || fTransfer || (facts.isBrowser && facts.fBlindTransfer);
  const speaker = { enabled: isHere, pressed: Boolean(softphone?.isOnSpeaker) };
  return {
    end: {
      enabled: !facts.isAgents || (isHere && !facts.isSilenced),
      silences: facts.isAgents && isHere,
    },
    more: { enabled: true },
    meetApp: { enabled: true },
    addCall: { enabled: true },
    collapse: { enabled: true },
    audiosettings: { enabled: isHere },
    answer: { enabled: facts.hasPhoneToAnswer },
    adhoc: { enabled: !facts.hasAdhocMeeting },
    handoff: { enabled: facts.fHandOff },
    conf: { enabled: (fConference || fConsult) && !isMeetingCall, pressed: fConference },
    transfer: { enabled: mayTransfer && !facts.isConference && !isMeetingCall, pressed: fTransfer },
    hold: {
      enabled: fRetrieve || facts.fHold,
      pressed: facts.holdState !== HOLD_STATE.NO_HOLD && fRetrieve,
    },
    keypad: { enabled: !softphone || !(isPhoneBusy || softphone.sendsTones), pressed: facts.isKeypadOpen },
    mute: { enabled: isHere, pressed: Boolean(softphone?.isMuted) },
    speaker,
    outboundSpeaker: speaker,
    video: { enabled: isHere && facts.fVideo && !isMeetingCall, pressed: Boolean(softphone?.sendsVideo) },
    videoSrc: { enabled: Boolean(softphone?.sendsVideo && softphone.cameras > 1) && !isPhoneBusy },
  };
}
