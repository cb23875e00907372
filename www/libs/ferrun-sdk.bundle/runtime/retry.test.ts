import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Retry } from './retry.ts';

const failing = () => Promise.reject(new Error('no'));

beforeEach(() => vi.useFakeTimers({ now: 0 }));
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test.each([
  [{ retries: 3 }, 3000],
  [{ waitTimeMilliseconds: 2500 }, 3000],
  [{ retries: 2, growthFunction: () => -5, jitterMilliseconds: 10 }, 20],
])('%o gives up after %i ms', async (limits, expected) => {
  vi.spyOn(Math, 'random').mockReturnValue(0.999);
  const end = new Retry({ retryFunction: failing, ...limits })
    .start()
    .catch((reason) => [reason, Date.now()]);
  await vi.runAllTimersAsync();
  expect(await end).toEqual(['Retry: Not reattempting.', expected]);
});

test('an attempt under way leads to no other after a reset, and a new start counts anew', async () => {
  const attempts: number[] = [];
  const retry = new Retry({
    growthFunction: (attempt) => attempt * 1000,
    retryFunction: async () => {
      attempts.push(Date.now());
      await new Promise((resolve) => setTimeout(resolve, 500));
      throw new Error('no');
    },
  });
  void retry.start();
  await vi.advanceTimersByTimeAsync(1200);
  retry.reset();
  await vi.advanceTimersByTimeAsync(8800);
  void retry.start();
  await vi.advanceTimersByTimeAsync(4000);
  expect(attempts).toEqual([1000, 11_000, 13_500]);
});

test.each([
  ['jitter', { jitterMilliseconds: -1, retries: 0 }],
  ['ceiling', { ceilingMilliseconds: NaN }],
  ['retries', { retries: 0 }],
  ['waitTime', { waitTimeMilliseconds: 2 ** 53 }],
])('%s has a range', (name, params) => {
  expect(() => new Retry({ retryFunction: failing, ...params })).toThrow(RangeError(`${name} out of range.`));
});
