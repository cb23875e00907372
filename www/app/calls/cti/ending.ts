import { LOG } from '../../core/log.ts';
import { endCtiCall } from '../control/ending.ts';
import { isOnLine } from '../merge/pair.ts';
import { tryMergeAllCalls } from '../merge/partner.ts';
import { removeCallAction } from '../model/actions.ts';
import { CALL_ACTION, CALL_STATE, TAG } from '../model/constants.ts';
import { broadcastCallEvent } from '../model/events.ts';
import { announceRemoval, clearCallSessions, removeSession } from '../model/removal.ts';
import { calls } from '../model/state.ts';
import { inBackground, type Occurrence } from './occurrence.ts';

/** How long a failed call stays, in ms: one hears the tone and reads why. */
const FAILED_CALL_MS = 5000;

export function onCallCleared({ call, session, sessionId, cause }: Occurrence): void {
  clearCallSessions(call, session);
  if (sessionId === calls.callthroughSessionId) calls.callthroughSessionId = null;
  if (cause === 'RecallHeldParty')
    LOG.i(TAG, `onCallCleared(${cause}) the server will call back to retrieve the call`);
  if (cause === 'ExtensionInUse')
    LOG.i(TAG, `onCallCleared(${cause}) the call was answered on another device`);
}

export function onCallFailed(occurrence: Occurrence): void {
  const { call, session, sessionId, cause } = occurrence;
  session.state = CALL_STATE.FAILED;
  if (!call.pspCall) {
    call.state = CALL_STATE.FAILED;
    if (call.isLocalCall) hangUpLater(occurrence);
  }
  broadcastCallEvent('callSessionFailed', call, { isPspEvent: false, sessionId, session, causeText: cause });
}

/** Ends a failed call after a while. Until then the phone stays off the hook. */
function hangUpLater({ call, session }: Occurrence): void {
  const { ctiCallId } = call;
  if (calls.failedCallTimers.has(ctiCallId)) return;
  const hangUp = () => {
    calls.failedCallTimers.delete(ctiCallId);
    // Somebody may have answered the call after all.
    if (call.state === CALL_STATE.TERMINATING || session.state !== CALL_STATE.FAILED) return;
    LOG.d(TAG, 'onCallFailed() terminating a hanging failed CTI session');
    inBackground(endCtiCall(session, call));
  };
  calls.failedCallTimers.set(ctiCallId, setTimeout(hangUp, FAILED_CALL_MS));
}

export function onCallTransferred({ call, session }: Occurrence): void {
  const isHandOff = removeCallAction(call, CALL_ACTION.HANDOFF);
  const callTransferred = !call.hasAction(CALL_ACTION.END_CALL);
  announceRemoval(call, removeSession(call, session), { callTransferred, isHandOff });
  // The softphone may have taken this call from the desk phone, and have been quicker than the server's report.
  tryMergeAllCalls('onCallTransferred', isOnLine);
}
