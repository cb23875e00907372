import { isKolbrekPbx } from '../../../server/user/gates.ts';
import { isTalkingToHelp } from '../../dial/help.ts';
import { CALLS } from '../../index.ts';
import type { CallV2 } from '../../model/call.ts';
import { CALL_STATE } from '../../model/constants.ts';
import { isDialling } from './primary.ts';

export const noFeatures = {
  fAnswer: false,
  fDecline: false,
  fDeclineChat: false,
  fForward: false,
  fCancel: false,
  fTerminate: false,
  fDTMF: false,
  fHandOff: false,
  fTake: false,
  fHold: false,
  fRetrieve: false,
  fVideo: false,
  fConsult: false,
  fConference: false,
  fTransfer: false,
  fBlindTransfer: false,
};

/** What the user may do with a call now. */
export type Features = typeof noFeatures;

export function featuresOf(call: CallV2, hasPhoneToAnswer: boolean): Features {
  if (call.state === CALL_STATE.RINGING) return { ...noFeatures, ...whileRinging(call, hasPhoneToAnswer) };
  if (call.state === CALL_STATE.ACTIVE) return { ...noFeatures, ...whileActive(call) };
  return { ...noFeatures, fCancel: isDialling(call) };
}

/** An agent's call goes on to the next agent by itself: it can't be declined. */
function whileRinging(call: CallV2, hasPhoneToAnswer: boolean): Partial<Features> {
  const fDecline = !call.isACDCall && (Boolean(call.pspCall) || call.getDestinations().length > 0);
  return {
    fAnswer: !isTalkingToHelp() && (Boolean(call.pspCall) || hasPhoneToAnswer),
    fDecline,
    fDeclineChat: fDecline && Boolean(call.presenceContact),
    fForward: CALLS.isForwardAllowed(call, null, true),
  };
}

function whileActive(call: CallV2): Partial<Features> {
  const fTake = CALLS.isCallTakeAllowed(null, call);
  return {
    fTerminate: true,
    fDTMF: true,
    fTake,
    fHandOff: isKolbrekPbx() ? fTake : CALLS.isHandOffAllowed(null, call),
    fHold: CALLS.isHoldAllowed(call),
    fRetrieve: CALLS.isRetrieveAllowed(call),
    fVideo: CALLS.isVideoAllowed(call),
    fConsult: CALLS.isConsultAllowed(call),
    fConference: CALLS.isConferenceAllowed(call, null, true),
    fTransfer: CALLS.isTransferAllowed(call, null, true),
    fBlindTransfer: CALLS.isBlindTransferAllowed(call, null, true),
  };
}

/** The features that banners and notices show: their changes matter although no call's screen is open. */
export function featuresSeenOutside(state: number): (keyof Features)[] {
  const always = ['fAnswer', 'fDecline', 'fCancel', 'fTerminate'] as const;
  if (state === CALL_STATE.RINGING) return [...always, 'fDeclineChat', 'fForward'];
  return state === CALL_STATE.ACTIVE ? [...always, 'fTake'] : [...always];
}
