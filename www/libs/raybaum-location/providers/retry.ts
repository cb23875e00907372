import { delay, randomInt } from 'es-toolkit';
import { log } from '../log.ts';
import { HttpStatus } from '../model/constants.ts';
import { HttpFailure } from './request.ts';

interface Retry {
  /** The HTTP statuses after which to try again. */
  statuses: readonly number[];
  /** The pause before each further attempt, in ms. A random time is added. */
  wait: number;
  limit: number;
}

export const unreachableRetry: Retry = { statuses: [HttpStatus.NotReachable], wait: 5000, limit: Infinity };

export const serverErrorRetry: Retry = {
  statuses: [HttpStatus.InternalServerError, HttpStatus.GatewayTimeout, HttpStatus.Unauthorized],
  wait: 3000,
  limit: 9,
};

const retryJitter = (): number => randomInt(1, 1001);

/**
 * Repeats an operation after certain failures. The pause comes before the decision, so even a final failure is
 * reported only after it.
 */
export async function retrying<Answer>(
  { statuses, wait, limit }: Retry,
  note: string,
  signal: AbortSignal,
  attempt: () => Promise<Answer>,
): Promise<Answer> {
  const pause = wait + retryJitter();
  for (let failures = 1; ; failures++) {
    try {
      return await attempt();
    } catch (failure) {
      await delay(pause, { signal });
      if (!(failure instanceof HttpFailure && statuses.includes(failure.status))) throw failure;
      log.info(note);
      if (failures > limit) throw failure;
    }
  }
}
