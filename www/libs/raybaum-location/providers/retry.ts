import { delay, randomInt } from 'es-toolkit';
import { log } from '../log.ts';
import { HttpStatus } from '../model/constants.ts';
import { HttpFailure } from './request.ts';

interface Retry {
  /** The statuses that are worth another try. */
  statuses: readonly number[];
  /** In ms, without the jitter. */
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

/** The wait comes before the check, so even a failure that is final arrives only after it. */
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
