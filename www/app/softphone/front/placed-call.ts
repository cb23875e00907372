import { on } from '../../core/bus.ts';
import { msSince, pause } from '../../core/utils/waiting.ts';
import { callStates, messages } from '../constants.ts';
import type { PSPCall } from './call-record.ts';
import { front } from './state.ts';

/** `ended`: the user has hung up before an answer. */
type Outcome = 'answered' | 'ended' | 'failed';

const NEXT_LOOK = 50;
/** How long a host's stack may say nothing after a dial, in ms: some tell of a call only when it rings over there. */
export const STACK_SILENCE = 10_000;

/**
 * Places a call and waits until it is answered or has ended: a trunk may refuse it late. `onTaken` is called once the
 * call server has accepted it.
 */
export async function followCall(place: () => void, onTaken: (call: PSPCall) => void): Promise<Outcome> {
  const others = Object.values(front.allCalls);
  const isOwn = (each: PSPCall) => each.isOutgoing !== false && !others.includes(each);
  let call: PSPCall | undefined;
  const life = new AbortController();
  // A call that is refused at once may have left the list before the next poll.
  const onChange = (change: { type?: string; call?: PSPCall }) => {
    if (change.type === messages.CALL_ENDED_MESSAGE && isOwn(change.call!)) call ??= change.call;
  };
  on(messages.CHANGE_MESSAGE, onChange, life.signal);

  const start = Date.now();
  let isTaken = false;
  place();
  for (; call || msSince(start) < STACK_SILENCE; await pause(NEXT_LOOK)) {
    call ??= Object.values(front.allCalls).find(isOwn);
    if (!call || (isUp(call) && call.callState === callStates.Call_Connecting)) continue;
    if (!isUp(call) || call.callState !== callStates.Call_Calling) break;
    if (!isTaken) onTaken(call);
    isTaken = true;
  }
  life.abort();
  if (call && isUp(call)) {
    if (!isTaken) onTaken(call);
    return 'answered';
  }
  return call?.isUserTerminated ? 'ended' : 'failed';
}

const isUp = (call: PSPCall): boolean => front.allCalls[call.callId] === call;
