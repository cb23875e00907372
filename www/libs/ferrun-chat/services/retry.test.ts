import { expect, onTestFinished, test, vi } from 'vitest';
import { log } from './log.ts';
import { withRetries } from './retry.ts';

vi.spyOn(console, 'info').mockImplementation(() => {});
vi.spyOn(console, 'error').mockImplementation(() => {});

test.each([
  [{ statusCode: 503 }, {}, [0, 2000, 6000, 12_000]],
  [new Error('Subscription Failed', { cause: { statusCode: 500 } }), {}, [0, 2000, 6000, 12_000]],
  [{ statusCode: 404 }, { retryOn404: true }, [0, 2000, 6000, 12_000]],
  [{ statusCode: 404 }, {}, [0]],
  [new TypeError('No network'), { retryOn404: true }, [0]],
  [new TypeError('No network'), { retryOnCut: true }, [0, 2000, 6000, 12_000]],
])('a request that fails with %o is tried, with %j, at %j', async (failure, options, expected) => {
  vi.useFakeTimers({ now: 0 });
  onTestFinished(() => void vi.useRealTimers());
  const times: number[] = [];
  const request = () => (times.push(Date.now()), Promise.reject(failure));
  const outcome = withRetries('test', request, options).catch((error: unknown) => error);
  await vi.runAllTimersAsync();
  expect([await outcome, times]).toEqual([failure, expected]);
});

test('a logged failure shows neither tokens, headers nor what was written', () => {
  log.error('Failed', {
    statusCode: 400,
    headers: { a: 'b' },
    request: { body: 'Private', access_token: 'secret' },
  });
  expect(log.recentErrors.at(-1)!.logParameters).toEqual([
    { statusCode: 400, request: { access_token: '***' } },
  ]);
});
