import { LOG } from '../../core/log.ts';
import { isKolbrekPbx } from '../../server/user/gates.ts';
import { endCtiCall } from '../control/ending.ts';
import { holdCtiCall } from '../control/hold.ts';
import { removeCallAction } from '../model/actions.ts';
import { aggregate, isCtiDriven } from '../model/call-states.ts';
import {
  CALL_ACTION,
  CALL_FEATURES,
  CALL_STATE,
  HOLD_STATE,
  TAG,
  type HoldState,
} from '../model/constants.ts';
import { broadcastCallEvent } from '../model/events.ts';
import { forgetConsultation, linkedCall, putAside } from '../model/consultation-pair.ts';
import { eventForLog } from '../model/log-form.ts';
import { clearCallSessions } from '../model/removal.ts';
import { isConferenceEvent, takeConference } from './conference.ts';
import { announce, announceStates, inBackground, type Occurrence } from './occurrence.ts';

// The events that hold a call and take it back.

const { HOLD, RETRIEVE, PENDING_HOLD } = CALL_ACTION;
const { ACTIVE, TERMINATING } = CALL_STATE;
const { NO_HOLD, LOCAL_HOLD, UNKNOWN_HOLD, INACTIVE } = HOLD_STATE;

/**
 * By the event's cause, the hold state when the server doesn't offer to retrieve the call. Otherwise the hold is the
 * user's own.
 */
const withoutRetrieve = new Map<string | undefined, HoldState>([
  ['HardHoldInvoked', UNKNOWN_HOLD],
  ['ConsHold', UNKNOWN_HOLD],
  ['HardHold', INACTIVE],
  ['ConsHoldInvoked', LOCAL_HOLD],
]);

export function onCallHeld({ call, session, sessionId, event, cause, lookup }: Occurrence): void {
  const [before, wasHeld] = [call.holdState, session.holdState !== NO_HOLD];
  if (!withoutRetrieve.has(cause))
    LOG.e(TAG, `onCallHeld(${cause}) unknown hold cause! ${eventForLog(event)}`);
  if (session.isFeatureAllowed(CALL_FEATURES.RETRIEVE)) session.holdState = LOCAL_HOLD;
  else session.holdState = withoutRetrieve.get(cause) ?? session.holdState;
  if ((!wasHeld && session.holdState === LOCAL_HOLD) || (cause === 'ConsHold' && call.pspCall)) {
    session.latestActiveEvent = lookup.previousEvent ?? undefined;
  }
  if (call.state === TERMINATING && !call.pspCall && isKolbrekPbx()) {
    LOG.i(TAG, 'onCallHeld() resetting the call state TERMINATING');
    call.state = session.state;
  }
  if (isCtiDriven(call) && aggregate(call)) announceStates(call, { holdState: before }, sessionId);
  else if (isCtiDriven(call) || lookup.callDataChanged)
    broadcastCallEvent('callUpdated', call, { sessionId });
}

const RETRIEVE_CAUSES = ['Retrieve', 'RetrieveInvoked', 'AlternateCallInvoked'];

/** The user talks on this call again: it was retrieved, swapped with its partner, or has become a conference. */
export function onCallRetrieved(occurrence: Occurrence): void {
  const { call, session, sessionId } = occurrence;
  const before = call.holdState;
  if (call.state === TERMINATING && !call.pspCall?.isUserTerminated) {
    LOG.i(
      TAG,
      `onCallRetrieved(${sessionId}) executing pending call terminate (assuming the action that put the call into TERMINATING state failed)`,
    );
    inBackground(endCtiCall(session, call));
  } else {
    call.state = call.pspCall?.callState ?? session.state;
  }
  const isUntold = takeCause(occurrence, before);
  // A merge may have replaced the call of the occurrence.
  if (!removeCallAction(occurrence.call, RETRIEVE)) removeCallAction(occurrence.call, PENDING_HOLD);
  announceRetrieval(occurrence, isUntold ? before : undefined);
}

/** Answers whether a change of the hold state is still to be announced. */
function takeCause(occurrence: Occurrence, before: HoldState): boolean {
  const { call, session, sessionId, event, cause = '' } = occurrence;
  const isConference = isConferenceEvent(occurrence);
  if (!isConference && !RETRIEVE_CAUSES.includes(cause)) {
    LOG.e(TAG, `onCallRetrieved(${cause}) ignoring unknown retrieve cause. ${eventForLog(event)}`);
    return false;
  }
  session.setNotHeld();
  removeCallAction(call, HOLD);
  if (isConference) return !takeConference(occurrence, before);
  if (cause !== 'RetrieveInvoked' && call.isConferenceCall && !event.PARTIES) {
    LOG.e(TAG, `onCallRetrieved(${cause}) is this a conference split? ${eventForLog(event)}`);
    if (isCtiDriven(call)) call.holdState = session.holdState;
    broadcastCallEvent('callConferenceSplit', call, {
      sessionId,
      oldState: call.state,
      oldHoldState: before,
    });
    return false;
  }
  if (cause === 'AlternateCallInvoked') toggle(occurrence);
  else retrieve(occurrence);
  return true;
}

function retrieve(occurrence: Occurrence): void {
  const { call } = occurrence;
  if (!call.hasAction(PENDING_HOLD)) forgetConsultation(call);
  if (call.consultLink) dropConsultation(occurrence);
  holdAgainIfWanted(occurrence);
}

/** Going back to one call of a consultation ends the other. */
function dropConsultation({ call, sessionId }: Occurrence): void {
  const partner = linkedCall(call);
  const where = `onCallRetrieved(${sessionId}) consultation cancelled`;
  if (partner?.consultLink !== call.ctiCallId) {
    LOG.e(TAG, `${where} - failed to find and drop the linked call ${call.consultLink}`);
    call.consultLink = null;
    delete call.isAltConsult;
    return;
  }
  LOG.i(TAG, `${where} - dropping consultation call ${partner.ctiCallId}`);
  const wasSingleLine = call.pspIsSingleLine;
  clearCallSessions(partner);
  if (wasSingleLine && !call.pspIsSingleLine && call.pspCall) aggregate(call);
}

function toggle(occurrence: Occurrence): void {
  const { call, cause } = occurrence;
  if (!call.consultLink) {
    LOG.w(TAG, `onCallRetrieved(${cause}) there is no linked call for call toggle, retrieved anyway!`);
    return holdAgainIfWanted(occurrence);
  }
  const partner = linkedCall(call);
  if (partner) putAside(partner);
  if (partner?.getFirstSession()?.holdState === LOCAL_HOLD) return;
  LOG.e(TAG, `onCallRetrieved(${cause}) linked call not found for call toggle, retrieved anyway!`);
}

/** Holds a call again that was only retrieved to consult from it. */
function holdAgainIfWanted({ call, session, sessionId }: Occurrence): void {
  if (!call.hasAction(PENDING_HOLD) || call.hasAction(RETRIEVE)) return;
  LOG.i(TAG, `onCallRetrieved(${sessionId}) forcing the call back on hold`);
  inBackground(holdCtiCall(session, call));
}

/** `before` is the hold state from which a change counts as news. */
function announceRetrieval(occurrence: Occurrence, before: HoldState | undefined): void {
  const { call, session, sessionId, lookup } = occurrence;
  const [wasActive, followsSession] = [session.state === ACTIVE, isCtiDriven(call)];
  session.state = ACTIVE;
  if (followsSession && !lookup.mergedFrom) call.holdState = session.holdState;
  if (lookup.isNewCall || (followsSession && !wasActive)) {
    call.state = ACTIVE;
    call.setTimeActive();
  }
  if (lookup.isNewSession || (wasActive && (lookup.mergedFrom || !followsSession))) announce(occurrence);
  else if (!wasActive) broadcastCallEvent('callStateChanged', call, { sessionId });
  else if (before !== undefined && before !== call.holdState)
    announceStates(call, { holdState: before }, sessionId);
  else broadcastCallEvent('callUpdated', call, { sessionId });
}
