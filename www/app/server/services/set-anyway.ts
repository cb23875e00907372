import { isOutOfReach } from '../http/probe.ts';
import { accountNow } from '../settings/account.ts';

/** By what they set. */
const underWay = new Map<string, Promise<unknown>>();

/**
 * For a request that sets something, which is the same the second time: where no answer comes, it goes out once more.
 * Those that set the same thing go one after another, so the user's latest choice is the last to arrive.
 */
export function setAnyway<Answer>(what: string, request: () => Promise<Answer>): Promise<Answer> {
  const account = accountNow();
  const send = () =>
    request().catch((failure: unknown) => {
      if (!isOutOfReach(failure) || account !== accountNow()) throw failure;
      return request();
    });
  const before = underWay.get(what);
  const answer = before ? before.then(send, send) : send();
  underWay.set(what, answer);
  const end = () => void (underWay.get(what) === answer && underWay.delete(what));
  answer.then(end, end);
  return answer;
}
