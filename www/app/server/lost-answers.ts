import { nullFunc } from '../core/namespace.ts';
import { ObjectNotFoundError } from './errors.ts';
import { isOutOfReach } from './http/probe.ts';
import { untilDone } from './leaving.ts';
import { accountNow } from './settings/account.ts';

// A server may have done what it was asked for although its answer got lost. A request that sets something is then
// sent again. For one that must not be sent twice, the server's state is compared. For calls, the phone's events
// tell (`services/phone-outcome.ts`).

/** The latest request for each thing that is set. */
const underWay = new Map<string, Promise<unknown>>();

/**
 * Sends a request that sets something. It has the same effect the second time: if no answer comes, it is sent
 * once more. Requests that set the same thing go one after another, so that the user's latest choice is the last
 * to arrive.
 */
export function setAnyway<Answer>(what: string, request: () => Promise<Answer>): Promise<Answer> {
  const account = accountNow();
  // After another login, the choice is no longer that user's.
  const attempt = () =>
    account === accountNow() ? request() : Promise.reject(new Error('Another user has signed in'));
  const send = () =>
    attempt().catch((failure: unknown) => (isOutOfReach(failure) ? attempt() : Promise.reject(failure)));
  const before = underWay.get(what);
  // `untilDone`, as a log out would otherwise lose a waiting request.
  const answer = before ? untilDone(before, { isSeveral: true }).then(send, send) : send();
  underWay.set(what, answer);
  const end = () => void (underWay.get(what) === answer && underWay.delete(what));
  answer.then(end, end);
  return answer;
}

/**
 * Resolves if the change succeeds, or if `isDone` finds that it is done all the same: by another device or by an
 * earlier attempt. Otherwise rejects with the change's failure.
 */
export async function unlessDone<Answer>(
  change: Promise<Answer>,
  isDone: (failure: unknown) => Promise<boolean>,
): Promise<Answer | true> {
  return change.catch(async (failure) => (await isDone(failure).catch(nullFunc)) || Promise.reject(failure));
}

/**
 * Adds, changes and removes the entries of a list that the server keeps. `held` gives the entries as they are
 * known here, or nothing; `fetch` brings them up to date and rejects without an answer. `markOf` gives the same
 * for an entry and for what it was made from.
 */
export function entriesAtServer<Entry extends { id?: unknown }>(
  held: () => readonly Entry[] | null | undefined,
  fetch: () => Promise<unknown>,
  markOf: (entry: Entry) => string | undefined,
) {
  const isHeld = (id: unknown) => held()?.some((each) => String(each.id) === String(id));
  /** By mark, the entries before the last attempt whose outcome is unknown. */
  const unsettled = new Map<string | undefined, ReturnType<typeof held>>();
  return {
    /** Makes an entry, unless an earlier attempt has made it already. */
    async make(wanted: Entry, request: () => Promise<Entry>): Promise<Entry> {
      const mark = markOf(wanted);
      const before = unsettled.get(mark) ?? held();
      const isNew = ({ id }: Entry) => before?.every((each) => String(each.id) !== String(id));
      const find = async (mayComeLater = false) => {
        unsettled.set(mark, before);
        await fetch();
        const made = held()?.find((each) => markOf(each) === mark && isNew(each));
        if (made || !mayComeLater) unsettled.delete(mark);
        return made;
      };
      const earlier = unsettled.has(mark) ? await find() : undefined;
      // What got no answer may still be on its way.
      const findOrFail = async (error: unknown): Promise<Entry> =>
        (await find(isOutOfReach(error)).catch(nullFunc)) ?? Promise.reject(error);
      return earlier ?? request().catch(findOrFail);
    },
    /** Fails with `ObjectNotFoundError` if the server has told that another device has deleted the entry. */
    edit: <Answer>(id: unknown, request: Promise<Answer>): Promise<Answer> =>
      request.catch((error) => Promise.reject(isHeld(id) === false ? new ObjectNotFoundError(id) : error)),
    async remove(id: unknown, request: Promise<unknown>): Promise<void> {
      await unlessDone(request, () => fetch().then(() => !isHeld(id)));
    },
  };
}
