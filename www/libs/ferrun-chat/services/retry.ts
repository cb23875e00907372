import { comesTrue, pause } from '../../../app/core/utils/waiting.ts';
import { log } from './log.ts';

interface RetryOptions {
  maxRetries?: number;
  /** The nth retry waits n times as many milliseconds. */
  scalingDelay?: number;
  /** Retries after a 404, too. For changes of a message that the service's lists may not hold yet. */
  retryOn404?: boolean;
  /** Retries when no answer came, too. For requests that may reach the service twice. */
  retryOnCut?: boolean;
  /** No further attempt follows once it is aborted. */
  signal?: AbortSignal;
}

/** The status of a failed request. The SDK wraps that of a subscription. */
export function statusOf(failure: unknown): number | undefined {
  const { statusCode, cause } = Object(failure) as { statusCode?: number; cause?: unknown };
  return statusCode ?? (cause ? statusOf(cause) : undefined);
}

/** 7 to 15 s at random, so that not all clients reconnect at once. */
export const reconnectWait = () => 7000 + Math.floor(Math.random() * 8001);

/** Whether no answer came, or a proxy didn't get it. The request may have been carried out all the same. */
export const isUnanswered = (failure: unknown): boolean => [undefined, 502, 504].includes(statusOf(failure));

/**
 * Whether a change is announced although its request has failed. A 404 may be the answer to a deletion that the browser
 * has repeated.
 */
export const isDoneAnyway = async (failure: unknown, isDone: () => boolean): Promise<boolean> =>
  isUnanswered(failure) || statusOf(failure) === 404 ? comesTrue(isDone) : isDone();

/**
 * Whether a retry may succeed later: this is neither a refusal nor an error of the service itself. The SDK gives 511
 * for the page of a proxy or a captive portal.
 */
export const isOutage = (failure: unknown): boolean =>
  [undefined, 0, 408, 429, 502, 503, 504, 511].includes(statusOf(failure));

/** Repeats a request that the service itself failed at. The last failure is thrown. */
export async function withRetries<T>(
  label: string,
  request: () => Promise<T>,
  { maxRetries = 3, scalingDelay = 2000, retryOn404 = false, retryOnCut = false, signal }: RetryOptions = {},
): Promise<T> {
  let failures = 0;
  try {
    for (;;) {
      try {
        return await request();
      } catch (failure) {
        const status = String(statusOf(failure));
        const isPassing =
          status.startsWith('5') ||
          (retryOn404 && status === '404') ||
          (retryOnCut && status === 'undefined');
        if (++failures > maxRetries || !isPassing) throw failure;
      }
      log.info(`[sharedhelpers.genericRetryStrategy] retry ${failures}: ${label}`);
      await pause(failures * scalingDelay, signal);
    }
  } finally {
    if (failures) log.info(`[sharedhelpers.genericRetryStrategy] end retry: ${label}`);
  }
}
