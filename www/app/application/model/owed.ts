import { LOG } from '../../core/log.ts';
import { stringifyError } from '../../core/utils/records.ts';
import { newQueue, within } from '../../core/utils/waiting.ts';
import { askAgain, RECOVERY } from '../../server/ask-again.ts';
import { isOutOfReach, mayBeAnsweredLater } from '../../server/http/probe.ts';

// Fetches that must succeed sooner or later: those of the start, of a new session, and of the user's return after an
// hour. A step that rejects is owed, and retried until it succeeds.

/** Timeout for a step, in ms. */
const LONGEST = 300_000;

export interface NamedStep {
  /** What it fetches. A newer step replaces an owed one of the same name, so it has to fetch the same. */
  name: string;
  method(): PromiseLike<unknown>;
}

/** The steps that have yet to succeed, by name. The latest failure comes last. */
const owed = new Map<string, NamedStep>();
const inTurn = newQueue();

/**
 * Runs the steps: at once, or throttled one after another, for a slow server or one to which everybody returns at the
 * same moment. Never rejects, as failed steps stay owed.
 */
export async function askFor(steps: readonly NamedStep[], isThrottled = false): Promise<void> {
  if (isThrottled) {
    for (const step of steps) owed.set(step.name, step);
    return askOwed();
  }
  const failures = await Promise.all(steps.map(ask));
  askAgain(askOwed, failures.find(mayBeAnsweredLater));
}

/** Runs the owed steps, one after another. */
export function askOwed(): Promise<void> {
  return inTurn(async () => {
    let unanswered: unknown;
    /** How many steps in a row have found no server. A single one may be a fault of its own, two mean an outage. */
    let misses = 0;
    // A copy, as failed steps are added again.
    const names = [...owed.keys()];
    for (const name of names) {
      const step = owed.get(name);
      const failure = step && (await ask(step));
      if (mayBeAnsweredLater(failure)) unanswered = failure;
      misses = isOutOfReach(failure) ? misses + 1 : 0;
      if (misses > 1) break;
    }
    askAgain(askOwed, unanswered, misses > 1 ? { step: RECOVERY } : {});
  });
}

/** Returns the failure, if any. */
async function ask(step: NamedStep): Promise<unknown> {
  // Removed first: it may be requested again meanwhile.
  owed.delete(step.name);
  try {
    await within(LONGEST, step.method());
    return undefined;
  } catch (error) {
    LOG.w('SYNC', `${step.name}: ${stringifyError(error)}`);
    owed.set(step.name, step);
    return error;
  }
}
