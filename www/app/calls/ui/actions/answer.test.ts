import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { desk, startCalls, type Stage } from '../../calls.fixture.ts';
import type { PspCall } from '../../model/psp-call.ts';

const line = { id: 503, number: '82001', type: 'SoftPhone', dialableFrom: true };
let stage: Stage;
let actions: typeof import('./answer.ts');

beforeAll(async () => {
  stage = await startCalls();
  actions = await import('./answer.ts');
}, 60_000);
beforeEach(() => {
  vi.useFakeTimers();
  stage.reset();
  stage.USER.destinations = [desk, line];
  stage.USER.activeSipPhoneDest = line;
  vi.spyOn(stage.PSP, 'isPspOn').mockReturnValue(true);
  vi.spyOn(stage.events, 'push').mockImplementation((event) => {
    actions.answerAwaited(event!);
    return 1;
  });
});
afterEach(() => void vi.useRealTimers().restoreAllMocks());

const rings = (id: string) => stage.report(`Received ${id} RING`, { THIS_DEVICE_NUM: line.number });

test.each<[string, () => unknown, boolean]>([
  ['rings on', () => {}, true],
  [
    'is declined, which the server refuses',
    () => {
      stage.replies.push(() => Promise.reject(new Error('Refused')));
      return actions.doDeclineCall(stage.call('71_1')).catch(() => {});
    },
    false,
  ],
  [
    'was answered on the desk phone',
    () => {
      stage.report('Received 71_2 RING');
      stage.report('Established 71_2 ACTIVE');
    },
    false,
  ],
  [
    'has ended, and the same person calls again',
    () => {
      stage.report('Cleared 71_1 NONE', { THIS_DEVICE_NUM: line.number });
      rings('73_1');
    },
    false,
  ],
  ['the softphone gets too late', () => vi.advanceTimersByTime(5000), false],
])('of a call accepted before the softphone has it, one that %s', async (_what, happens, isAnswered) => {
  rings('71_1');
  expect(actions.doAnswerCall(stage.call('71_1'), line)).toBe(true);
  await happens();
  const answer = vi.fn();
  const call = { callId: 1, callState: 1, holdState: 0, displayNumber: '2002', displayLabel: '', answer };
  const rest = {
    relatedCall: 0,
    waitingForHold: 0,
    updateRemoteInformationFromCTI() {},
    markLocallyHeld() {},
  };
  const pspCall = { ...call, ...rest } as unknown as PspCall;
  stage.CALLS.handlePspCallUpdate(pspCall);
  await Promise.resolve();
  expect(answer).toHaveBeenCalledTimes(isAnswered ? 1 : 0);
  stage.CALLS.handlePspCallUpdate(pspCall, null, true);
});
