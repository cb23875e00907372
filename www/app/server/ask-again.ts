import { LOG } from '../core/log.ts';
import { nullFunc } from '../core/namespace.ts';
import { isServerError } from './errors.ts';
import { isUnavailable } from './http/probe.ts';

type Question = () => Promise<unknown>;

/** In ms; each time so much more. */
const PAUSE = 5_000;

const due = new Set<Question>();
/** In a row. */
const misses = new Map<Question, number>();

export const isOutOfReach = (error: unknown): boolean => isServerError(error) && isUnavailable(error);

/**
 * What a question was to bring is missing, and nobody tells of it a second time: it is asked again, unless the server
 * has refused it. The question calls this at each failure of its own.
 */
export function askAgain(question: Question, failure: unknown): void {
  if (!isOutOfReach(failure) || due.has(question)) return;
  const count = (misses.get(question) ?? 0) + 1;
  misses.set(question, count);
  due.add(question);
  LOG.d('comms', `The server was out of reach: asking again in ${PAUSE * count} ms`);
  setTimeout(async () => {
    due.delete(question);
    await question().catch(nullFunc);
    if (!due.has(question)) misses.delete(question);
  }, PAUSE * count);
}
