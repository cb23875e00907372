import { build } from '../core/build.ts';
import { isMinServer } from '../server/settings/versions/compare.ts';
import { PSP } from '../softphone/index.ts';
import type { Destination } from '../server/user/numbers/destination-record.ts';
import { USER } from '../server/user/index.ts';
import { isTalkingToHelp } from './dial/help.ts';
import { phoneIsInUse } from './dial/native-phone.ts';
import { shouldUseCtiICFeatures } from './model/call-states.ts';
import type { CallV2 } from './model/call.ts';
import { CALL_ACTION, CALL_FEATURES as CAN, CALL_STATE, HOLD_STATE } from './model/constants.ts';
import type { CtiSession } from './model/cti-session.ts';
import { linkedCall } from './model/consultation-pair.ts';
import type { MaybeCall, MaybeSession } from './control/request.ts';
import { MEET_MODEL } from '../meet/channel-meets/index.ts';

// What the screens may offer for a call now. Each function asks about the given session, or the call's first.

const { NO_HOLD, LOCAL_HOLD, UNKNOWN_HOLD, UNKNOWN } = HOLD_STATE;
/** A softphone call's `waitingForHold` while it is being put on hold. */
const GOING_ON_HOLD = 1;

const isSoftphoneLed = (call: CallV2) => call.pspCall !== null && !shouldUseCtiICFeatures(call);
/** The browser's older softphone takes no orders. */
const softphoneObeys = () => !build.browser || Boolean(PSP.isUsingWebPSP());
const softphoneIsFree = () => !phoneIsInUse() && softphoneObeys();
const isMeetCall = (call: CallV2) => MEET_MODEL.callIsMeetCall(call);
const isLockedConference = (call: CallV2) => call.isConferenceCall && USER.account.pbxType === 'VORLUND_7710';
const consults = (call: CallV2) => call.hasLinkedCall() || call.hasAction(CALL_ACTION.CONSULT);
const consultsOnSoftphone = (call: CallV2) => isSoftphoneLed(call) && Boolean(call.pspCall?.relatedCall);

export function isAnswerAllowed(
  call: MaybeCall,
  { destination }: { destination?: Destination | null } = {},
): boolean {
  if (!call) return false;
  if (!isMinServer('9.0')) return true;
  if (!destination)
    return call.getFirstSession()?.isFeatureAllowed(CAN.ANSWER) ?? Boolean(call.pspCall && !phoneIsInUse());
  if (call.pspCall && destination === USER.activeSipPhoneDest) return true;
  return call
    .getSessions()
    .some((each) => each.destinations.includes(destination) && each.isFeatureAllowed(CAN.ANSWER));
}

export function isHoldAllowed(call: MaybeCall, given?: MaybeSession): boolean {
  if (!call || (given ?? call).holdState !== NO_HOLD || isMeetCall(call)) return false;
  if (isSoftphoneLed(call))
    return softphoneObeys() && !call.pspCall!.waitingForHold && !isLockedConference(call);
  return offers(call, given ?? call.getFirstSession(), CAN.HOLD);
}

export function isRetrieveAllowed(call: MaybeCall, given?: MaybeSession): boolean {
  if (!call || (isTalkingToHelp() && !call.isForHelp)) return false;
  const [{ holdState }, session, { pspCall }] = [given ?? call, given ?? call.getFirstSession(), call];
  const isOwnHold =
    holdState === LOCAL_HOLD || (holdState === UNKNOWN_HOLD && call.hasAction(CALL_ACTION.HOLD));
  if (!isOwnHold) return offers(call, session, CAN.RETRIEVE);
  if (pspCall && (!softphoneIsFree() || pspCall.waitingForHold === GOING_ON_HOLD)) return false;
  const isHeldBySoftphone =
    pspCall?.holdState === LOCAL_HOLD && session?.isFeatureAllowed(CAN.RETRIEVE) === false;
  return isSoftphoneLed(call) || isHeldBySoftphone || offers(call, session, CAN.RETRIEVE | CAN.HOLD);
}

/** Whether the server offers one of the features, for the session itself or by swapping a consultation's calls. */
function offers(call: CallV2, session: CtiSession | null, features: number): boolean {
  return session !== null && (session.isFeatureAllowed(features) || needsAlternateCall(call, session));
}

/** Whether hold and retrieve are done by swapping the two calls of a consultation. */
export function needsAlternateCall(call: CallV2, session: CtiSession): boolean {
  if (call.isAltConsult) return false;
  if (!session.isFeatureAllowed(CAN.ALTERNATE))
    return linkedCall(call)?.isFeatureAllowed(CAN.ALTERNATE) ?? false;
  return Boolean(call.consultLink) || !session.isFeatureAllowed(CAN.HOLD | CAN.RETRIEVE);
}

export function isConsultAllowed(call: MaybeCall, session?: MaybeSession): boolean {
  if (!call || consults(call) || isMeetCall(call) || (call.pspCall && !softphoneIsFree())) return false;
  return allowedBy(call, session, CAN.CONSULTATION, true) ?? call.pspCall !== null;
}

export function isConferenceAllowed(
  call: MaybeCall,
  session?: MaybeSession,
  softphoneFirst = false,
): boolean {
  if (!call || !(call.hasLinkedCall() || call.props.silentMonitor) || isMeetCall(call)) return false;
  const bySoftphone = () => softphoneIsFree() && !isLockedConference(call);
  if (softphoneFirst && consultsOnSoftphone(call)) return bySoftphone();
  return (
    allowedBy(call, session, CAN.CONFERENCE) ??
    (call.pspCall !== null && call.hasLinkedCall() && bySoftphone())
  );
}

export function isTransferAllowed(call: MaybeCall, session?: MaybeSession, softphoneFirst = false): boolean {
  if (!call?.hasLinkedCall() || call.isConferenceCall || isMeetCall(call)) return false;
  if (softphoneFirst && consultsOnSoftphone(call)) return softphoneObeys();
  return allowedBy(call, session, CAN.TRANSFER) ?? (call.pspCall !== null && softphoneIsFree());
}

export function isBlindTransferAllowed(
  call: MaybeCall,
  session?: MaybeSession,
  softphoneFirst = false,
): boolean {
  if (!call || consults(call) || call.isConferenceCall || isMeetCall(call)) return false;
  if (call.pspCall && call.holdState !== NO_HOLD && call.holdState !== LOCAL_HOLD) return false;
  if (softphoneFirst && isSoftphoneLed(call)) return true;
  return allowedBy(call, session, CAN.CONSULTATION | CAN.TRANSFER, true) ?? call.pspCall !== null;
}

export function isForwardAllowed(call: MaybeCall, session?: MaybeSession, softphoneFirst = false): boolean {
  if (call?.state !== CALL_STATE.RINGING || consults(call) || call.isConferenceCall) return false;
  if (call.pspCall && (softphoneFirst || !call.ctiCallId))
    return call.holdState === NO_HOLD || call.holdState === UNKNOWN;
  return allowedBy(call, session, CAN.REDIRECT) ?? false;
}

export function isVideoAllowed(call: MaybeCall): boolean {
  if (!call?.pspCall || !PSP.isVideoSupported() || phoneIsInUse() || isMeetCall(call)) return false;
  return !call.isConferenceCall && !call.hasLinkedCall() && call.holdState === NO_HOLD;
}

export function isDtmfAllowed(call: MaybeCall, session?: MaybeSession): boolean {
  if (!call) return false;
  if (!call.pspCall) return allowedBy(call, session, CAN.OUTPLUSE_DIGITS) ?? false;
  return !phoneIsInUse() && !call.pspCall.isSendingDtmf && !PSP.isSendingWebRtcDtmf;
}

/** Whether the server allows one of the features. Undefined for a call that has no session at the server. */
function allowedBy(
  call: CallV2,
  session: MaybeSession,
  features: number,
  orBeforeHold = false,
): boolean | undefined {
  return (session ?? call.getFirstSession())?.isFeatureAllowed(features, orBeforeHold);
}
