import { LOG } from '../log.ts';

interface TimeLoggingOptions {
  /** Logs only calls that return a promise. */
  onlyLogPromises?: boolean;
  /** Logs only calls that took longer than this, in ms. */
  longerThan?: number;
}

/**
 * Wraps a function so that the duration of each call is logged. If it returns a promise, the time until that
 * settles counts.
 */
export function makeTimeLoggingFunc<This, Args extends unknown[], Result>(
  operation: (this: This, ...args: Args) => Result,
  label: string,
  { onlyLogPromises = false, longerThan }: TimeLoggingOptions = {},
): (this: This, ...args: Args) => Result {
  return function (...args) {
    const start = performance.now();
    const log = () => {
      const duration = Math.round(performance.now() - start);
      if (longerThan === undefined || duration > longerThan) {
        LOG.d('timing', `${label} completed after ${duration}ms`);
      }
    };
    const result = operation.apply(this, args);
    if (isPromise(result)) result.then(log, log);
    else if (!onlyLogPromises) log();
    return result;
  };
}

function isPromise(value: unknown): value is PromiseLike<unknown> {
  return typeof (value as PromiseLike<unknown> | undefined)?.then === 'function';
}

/** The seconds from `start` until `end`, or until now. */
export function timeDifference(start: number, end = Date.now() / 1000): number {
  return end - start;
}
