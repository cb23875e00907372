import { isOutOfReach } from '../http/probe.ts';
import { untilDone } from '../leaving.ts';
import { accountNow } from '../settings/account.ts';

/** By what they set. */
const underWay = new Map<string, Promise<unknown>>();

/**
 * For a request that sets something, which is the same the second time: where no answer comes, it goes out once more.
 * Those that set the same thing go one after another, so the user's latest choice is the last to arrive.
 */
export function setAnyway<Answer>(what: string, request: () => Promise<Answer>): Promise<Answer> {
  const account = accountNow();
  // It is no choice of whoever has signed in meanwhile.
  const attempt = () => (account === accountNow() ? request() : Promise.reject());
  const send = () =>
    attempt().catch((failure: unknown) => (isOutOfReach(failure) ? attempt() : Promise.reject(failure)));
  const before = underWay.get(what);
  // While it waits, a log out would lose it.
  const answer = before ? untilDone(before, { isSeveral: true }).then(send, send) : send();
  underWay.set(what, answer);
  const end = () => void (underWay.get(what) === answer && underWay.delete(what));
  answer.then(end, end);
  return answer;
}
