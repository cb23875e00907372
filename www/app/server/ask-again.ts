import { LOG } from '../core/log.ts';
import { nullFunc } from '../core/namespace.ts';
import { ERROR_TYPE, isServerError, type HttpFailure } from './errors.ts';
import { isUnavailable } from './http/probe.ts';
import { zamServer, zamUser } from './settings/account.ts';

type Question = () => Promise<unknown>;

/** In ms; each time so much more. */
const PAUSE = 5_000;

const due = new Set<Question>();
/** In a row. */
const misses = new Map<Question, number>();

export const isOutOfReach = (error: unknown): boolean => isServerError(error) && isUnavailable(error);

/** A proxy answers for a server that restarts. What the server itself says stands. */
function isPassing(error: unknown): boolean {
  if (!isServerError(error)) return false;
  const { status } = Object(error.data) as Partial<HttpFailure>;
  const isUnanswered = error.errorType === ERROR_TYPE.COMMS_FAILED && [0, 502, 503, 504].includes(status!);
  return isUnanswered || error.errorType === ERROR_TYPE.COMMS_TIMEOUT;
}

const accountNow = () => `${zamUser()} at ${zamServer()}`;

/**
 * What a question was to bring is missing, and nobody tells of it a second time: it is asked again, unless the server
 * has refused it. The question calls this at each failure of its own.
 */
export function askAgain(question: Question, failure: unknown): void {
  if (!isPassing(failure) || due.has(question)) return;
  const count = (misses.get(question) ?? 0) + 1;
  misses.set(question, count);
  due.add(question);
  const account = accountNow();
  LOG.d('comms', `The server was out of reach: asking again in ${PAUSE * count} ms`);
  setTimeout(async () => {
    due.delete(question);
    // Another user has other answers.
    if (account === accountNow()) await question().catch(nullFunc);
    if (!due.has(question)) misses.delete(question);
  }, PAUSE * count);
}
