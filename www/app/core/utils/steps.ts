import { LOG } from '../log.ts';
import { tryCall } from '../namespace.ts';

/** One piece of a start or a sync. */
export interface Step {
  /** Only for people who read the list. */
  name?: string;
  method: (...params: never[]) => PromiseLike<unknown>;
  params?: readonly unknown[];
  /** Called when `method` has succeeded; nobody waits for it. */
  secondaryMethod?: (...params: never[]) => unknown;
  secondaryParams?: readonly unknown[];
}

/**
 * Runs a list of steps: throttled, one after another, otherwise all at once. The first failure ends the run. A
 * throttled run with `continueOnFailure` goes on instead, and ends as its last step does.
 */
export function executePromiseList(
  throttle: boolean,
  steps?: readonly Step[] | null,
  continueOnFailure = false,
): Promise<void> {
  if (!steps?.length) {
    LOG.d('utils', 'executePromiseList -> empty or no methodsObjectList provided, resolving instantly');
    return Promise.resolve();
  }
  if (throttle) return oneByOne(steps, continueOnFailure);
  return Promise.all(steps.map(run)).then(() => {});
}

async function oneByOne(steps: readonly Step[], continueOnFailure: boolean): Promise<void> {
  for (const [position, step] of steps.entries()) {
    try {
      await run(step);
    } catch (error) {
      if (!continueOnFailure || position === steps.length - 1) throw error;
    }
  }
}

function run({ method, params = [], secondaryMethod, secondaryParams = [] }: Step): PromiseLike<unknown> {
  const outcome = method(...(params as never[]));
  if (!secondaryMethod) return outcome;
  return outcome.then(() => {
    tryCall(secondaryMethod, ...(secondaryParams as never[]));
  });
}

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
