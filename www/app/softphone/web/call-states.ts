import { LOG } from '../../core/log.ts';
import { callStates, flagsOfCall, holdRequests, holdStates } from '../constants.ts';
import type { PSPCall } from '../front/call-record.ts';

/** The call model's state for a call that has ended with an error. */
export const FAILED = 6;

type Fields = Pick<PSPCall, 'callState'> &
  Partial<Pick<PSPCall, 'holdState' | 'waitingForHold' | 'isOutgoing' | 'terminateCause'>>;

const { Call_Connecting, Call_Idle, Call_Ringing, Call_Calling, Call_Active, Call_Terminating } = callStates;
const { Hold_NotHeld, Hold_LocallyHeld, Hold_RemotelyHeld } = holdStates;

const psp3ToPsp1CallStates: Record<string, Fields> = {
  Idle: { callState: Call_Idle },
  Connecting: { callState: Call_Connecting, isOutgoing: true },
  Calling: { callState: Call_Calling, isOutgoing: true },
  CallingWithEarlyMedia: { callState: Call_Calling, isOutgoing: true },
  Ringing: { callState: Call_Ringing, isOutgoing: false },
  Connected: { callState: Call_Active },
  Transferring: { callState: Call_Active },
  Holding: { callState: Call_Active, waitingForHold: holdRequests.HFS_Hold },
  OnHold: { callState: Call_Active, holdState: Hold_LocallyHeld },
  BlindTransferring: { callState: Call_Active, holdState: Hold_LocallyHeld },
  Resuming: { callState: Call_Active, holdState: Hold_LocallyHeld, waitingForHold: holdRequests.HFS_Unhold },
  RemoteHold: { callState: Call_Active, holdState: Hold_RemotelyHeld },
  Busy: { callState: FAILED, isOutgoing: true, terminateCause: 486 },
  Declined: { callState: FAILED, isOutgoing: true, terminateCause: 603 },
  Failed: { callState: FAILED },
  Declining: { callState: Call_Terminating, isOutgoing: false },
  Disconnecting: { callState: Call_Terminating },
  Disconnected: { callState: Call_Terminating },
  Terminated: { callState: Call_Terminating },
};

/** Writes what the web softphone's name for a state means into the call's record. */
export function applyState(call: PSPCall, name: string): void {
  const fields = psp3ToPsp1CallStates[name];
  if (fields) Object.assign(call, { holdState: Hold_NotHeld, waitingForHold: holdRequests.HFS_None }, fields);
  else LOG.e('WebPSP', `psp3ToPsp1CallStates() unknown state ${name}`);
}

export function isTerminal(name: string): boolean {
  const state = psp3ToPsp1CallStates[name]?.callState;
  return state === FAILED || state === Call_Terminating;
}

export function lineFlagsOf(calls: readonly PSPCall[]): number {
  return calls.reduce((flags, { callState, holdState }) => flags | flagsOfCall(callState, holdState), 0);
}
