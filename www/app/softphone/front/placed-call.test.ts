import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { callStates, type messages } from '../constants.ts';
import type { PSPCall } from './call-record.ts';
import { followCall } from './placed-call.ts';
import { broadcast, front } from './state.ts';

beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  front.allCalls = {};
});

const { Call_Connecting, Call_Calling, Call_Active } = callStates;
const GONE = 'gone';
const HUNG_UP = 'hung up';

/** The call's states, a second each. Without one, the stack says nothing. */
test.each([
  [[Call_Connecting, Call_Calling, Call_Active], 'answered', 1],
  [[Call_Active], 'answered', 1],
  [[Call_Connecting, Call_Calling, GONE], 'failed', 1],
  [[Call_Connecting, HUNG_UP], 'ended', 0],
  [[GONE], 'failed', 0],
  [[], 'failed', 0],
] as const)('a call that is %j is %s', async (states, outcome, taken) => {
  const call = { callId: 2, isOutgoing: true } as PSPCall;
  front.allCalls = { 1: { callId: 1, isOutgoing: true, callState: Call_Active } as PSPCall };
  const enter = (state: (typeof states)[number]) => {
    if (typeof state === 'number') {
      call.callState = state;
      front.allCalls[2] = call;
      return;
    }
    call.isUserTerminated = state === HUNG_UP;
    delete front.allCalls[2];
    const type: typeof messages.CALL_ENDED_MESSAGE = 'callEnded';
    broadcast({ type, call, failed: true });
  };
  const onTaken = vi.fn();
  const place = () => {
    for (const [second, state] of states.entries()) {
      if (second === 0) enter(state);
      else setTimeout(enter, second * 1000, state);
    }
  };
  const course = followCall(place, onTaken);
  await vi.advanceTimersByTimeAsync(11_000);
  expect(await course).toBe(outcome);
  expect(onTaken).toHaveBeenCalledTimes(taken);
});
