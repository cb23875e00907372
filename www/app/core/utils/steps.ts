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
