import { afterEach, expect, test, vi } from 'vitest';
import { HttpFailure } from './request.ts';
import { retrying, serverErrorRetry, unreachableRetry } from './retry.ts';

afterEach(() => void vi.useRealTimers());

test.each([
  ['a refusal that is final', unreachableRetry, 404, 1],
  ['a server error', serverErrorRetry, 500, 10],
])('%s fails after its tries, each followed by the same wait', async (_, retry, status, tries) => {
  vi.useFakeTimers({ now: 0 });
  const times: number[] = [];
  const attempt = () => {
    times.push(Date.now());
    return Promise.reject(new HttpFailure(status));
  };
  const end = retrying(retry, 'Again', new AbortController().signal, attempt).catch(() => Date.now());
  await vi.runAllTimersAsync();
  const wait = (await end) / tries;
  expect(times).toEqual(Array.from({ length: tries }, (_time, at) => at * wait));
  expect(wait).toBeGreaterThan(retry.wait);
  expect(wait).toBeLessThanOrEqual(retry.wait + 1000);
});
