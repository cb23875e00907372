import { LOG } from '../../core/log.ts';
import { stringifyError } from '../../core/utils/records.ts';
import { newQueue, within } from '../../core/utils/waiting.ts';
import { askAgain, RECOVERY } from '../../server/ask-again.ts';
import { isOutOfReach, mayBeAnsweredLater } from '../../server/http/probe.ts';

// What the app needs all day and asks for once: at its start, in a new session, and when the user is back after an hour.
// A model's step only has to fail where it lacks its answer. It is then owed, and asked for again until it has come.

/** After so many ms without an end, a step has failed. */
const LONGEST = 300_000;

export interface NamedStep {
  /** What it asks for. Of steps with one name only the newest is owed, so it has to do what the others do. */
  name: string;
  method(): PromiseLike<unknown>;
}

/** The steps that have yet to succeed, by name. Those that have just failed come last. */
const owed = new Map<string, NamedStep>();
const inTurn = newQueue();

/**
 * Asks for all of this: at once, or one after another where the server is slow or has everybody back at the same moment.
 * It never rejects: what doesn't come stays owed.
 */
export async function askFor(steps: readonly NamedStep[], isThrottled = false): Promise<void> {
  if (isThrottled) {
    for (const step of steps) owed.set(step.name, step);
    return askOwed();
  }
  const failures = await Promise.all(steps.map(ask));
  askAgain(askOwed, failures.find(mayBeAnsweredLater));
}

/** Asks for what is missing, one after another. */
export function askOwed(): Promise<void> {
  return inTurn(async () => {
    let unanswered: unknown;
    /** How many steps in a row have found no server. One may fail by itself; after two it is the server. */
    let misses = 0;
    // Those that fail enter again.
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

/** Gives the failure, if there is one. */
async function ask(step: NamedStep): Promise<unknown> {
  // Whoever wants it anew meanwhile enters it again.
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
