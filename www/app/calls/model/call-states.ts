import { LOG } from '../../core/log.ts';
import type { CallV2 } from './call.ts';
import { CALL_STATE, HOLD_STATE, TAG, type CallState, type HoldState } from './constants.ts';
import { calls } from './state.ts';

export interface States {
  state: CallState;
  holdState: HoldState;
}

const { NO_HOLD, LOCAL_HOLD, INACTIVE } = HOLD_STATE;

/** An agent's softphone is a single line: hold, consultation and the like go through the server. */
export function shouldUseCtiICFeatures(call?: CallV2 | null): boolean {
  return calls.acdMode && (!call || call.ctiCallId !== '');
}

/** Whether the call's states follow its sessions. Otherwise they follow the softphone. */
export function isCtiDriven(call: CallV2): boolean {
  return !call.pspCall || Boolean(call.pspIsSingleLine) || shouldUseCtiICFeatures(call);
}

/**
 * The states of the leading session: one that rings, or else one that talks, or else a held one. Of equals, the last.
 */
export function getCtiCallStates(call: CallV2, keptState?: CallState): States {
  const sessions = call.getSessions();
  const best = Math.min(...sessions.map(rankOf));
  const leader = sessions.findLast((session) => rankOf(session) === best);
  if (!leader) return { state: CALL_STATE.CONNECTING, holdState: HOLD_STATE.UNKNOWN };
  return { state: keptState ?? leader.state, holdState: leader.holdState };
}

function rankOf({ state, holdState }: States): number {
  if (state === CALL_STATE.RINGING || state === CALL_STATE.ANSWERING || state === CALL_STATE.CALLING)
    return 0;
  if (state !== CALL_STATE.ACTIVE) return 3;
  return holdState === NO_HOLD ? 1 : 2;
}

export function aggregateCallStates(
  call: CallV2,
  force: boolean,
  onLocalHold?: (call: CallV2) => void,
): boolean {
  const keep = !force && (call.state === CALL_STATE.TERMINATING || call.state === CALL_STATE.FAILED);
  const { state, holdState } = statesOfParts(call, keep ? call.state : undefined);
  const [stateChanged, holdChanged] = [state !== call.state, holdState !== call.holdState];
  call.state = state;
  call.holdState = holdState;
  call.setTimeActive();
  if (holdChanged && isUnknownToSoftphone(call)) {
    if (onLocalHold) onLocalHold(call);
    else LOG.e('CallV2', 'aggregateCallStates() hold state changed from remote to local - no event handler!');
  }
  const ehduChanged = call.sessions._length > 0 && updateEhduNumber(call);
  return stateChanged || holdChanged || ehduChanged;
}

function statesOfParts(call: CallV2, keptState?: CallState): States {
  const { pspCall } = call;
  const softphones = pspCall && { state: pspCall.callState, holdState: pspCall.holdState };
  if (!isCtiDriven(call)) return softphones!;
  if (!call.sessions._length) return { state: CALL_STATE.TERMINATING, holdState: NO_HOLD };
  const servers = getCtiCallStates(call, keptState);
  return softphones && !call.pspIsSingleLine && servers.holdState === NO_HOLD ? softphones : servers;
}

/** The server has held or retrieved the call for the user, and the softphone sees only that the voice stops. */
function isUnknownToSoftphone({ pspCall, holdState }: CallV2): boolean {
  if (pspCall?.holdState !== INACTIVE && pspCall?.holdState !== NO_HOLD) return false;
  return holdState === NO_HOLD || holdState === LOCAL_HOLD;
}

/** Answers whether the number changed. */
export function updateEhduNumber(call: CallV2): boolean {
  const before = call.ehduNumber;
  const flags = call.getSessions().map(({ latestEvent }) => latestEvent.EHDU_FLAG);
  call.ehduNumber = flags.findLast(Boolean) ?? false;
  return call.ehduNumber !== before;
}

export function onLocalHoldChanged(call: CallV2): void {
  const isHeld = call.holdState === LOCAL_HOLD;
  LOG.d(TAG, `onLocalHoldChanged() hold state changed - ${isHeld ? 'marking' : 'unmarking'}`);
  call.pspCall?.markLocallyHeld(isHeld);
}

/** Derives the call's states from its parts and keeps the softphone informed. Answers whether they changed. */
export function aggregate(call: CallV2, force = false): boolean {
  return call.aggregateCallStates(force, onLocalHoldChanged);
}
