import { LOG } from '../core/log.ts';
import { nullFunc } from '../core/namespace.ts';
import { isOutOfReach } from './http/probe.ts';
import { zamServer, zamUser } from './settings/account.ts';

/** In ms; each time so much more. */
const PAUSE = 5_000;

/** The questions' keys. */
const due = new Set<unknown>();
/** In a row. */
const misses = new Map<unknown, number>();

const accountNow = () => `${zamUser()} at ${zamServer()}`;

/**
 * What a question was to bring is missing, and nobody tells of it a second time: it is asked again, unless the server
 * has refused it. The question calls this at each failure of its own. Of several with one key, one is asked.
 */
export function askAgain(question: () => Promise<unknown>, failure: unknown, key: unknown = question): void {
  if (!isOutOfReach(failure) || due.has(key)) return;
  const count = (misses.get(key) ?? 0) + 1;
  misses.set(key, count);
  due.add(key);
  const account = accountNow();
  LOG.d('comms', `The server was out of reach: asking again in ${PAUSE * count} ms`);
  setTimeout(async () => {
    due.delete(key);
    // Another user has other answers.
    if (account === accountNow()) await question().catch(nullFunc);
    if (!due.has(key)) misses.delete(key);
  }, PAUSE * count);
}
