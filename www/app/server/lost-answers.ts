import { nullFunc } from '../core/namespace.ts';
import { ObjectNotFoundError } from './errors.ts';
import { isOutOfReach } from './http/probe.ts';
import { untilDone } from './leaving.ts';
import { accountNow } from './settings/account.ts';

// A server may have done what it was asked for although its answer got lost. What sets something is then sent again.
// What can't be sent twice is looked for. For calls the phone tells (`services/carried-out.ts`).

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

/** Fails with the change, unless that is done: also by another device, or at an attempt before. */
export async function unlessDone<Answer>(
  change: Promise<Answer>,
  isDone: (failure: unknown) => Promise<boolean>,
): Promise<Answer | true> {
  return change.catch(async (failure) => (await isDone(failure).catch(nullFunc)) || Promise.reject(failure));
}

/**
 * For entries that the server keeps in a list and gives an id: `held` has them as they are known here, if they are, and
 * `fetch` fails without an answer. An entry has the mark of what it was made from.
 */
export function entriesAtServer<Entry extends { id?: unknown }>(
  held: () => readonly Entry[] | null | undefined,
  fetch: () => Promise<unknown>,
  markOf: (entry: Entry) => string | undefined,
) {
  const isHeld = (id: unknown) => held()?.some((each) => String(each.id) === String(id));
  /** By mark, the entries before an attempt of which nobody knows yet what came. */
  const unsettled = new Map<string | undefined, ReturnType<typeof held>>();
  return {
    /** What an earlier attempt has made isn't made again. */
    async make(wanted: Entry, request: () => Promise<Entry>): Promise<Entry> {
      const mark = markOf(wanted);
      const before = unsettled.get(mark) ?? held();
      const isNew = ({ id }: Entry) => before?.every((each) => String(each.id) !== String(id));
      const find = async () => {
        unsettled.set(mark, before);
        await fetch();
        unsettled.delete(mark);
        return held()?.find((each) => markOf(each) === mark && isNew(each));
      };
      const earlier = unsettled.has(mark) ? await find() : undefined;
      return (
        earlier ?? request().catch(async (error) => (await find().catch(nullFunc)) || Promise.reject(error))
      );
    },
    /** Fails with `ObjectNotFoundError` when another device has deleted the entry, of which the server has told. */
    edit: <Answer>(id: unknown, request: Promise<Answer>): Promise<Answer> =>
      request.catch((error) => Promise.reject(isHeld(id) === false ? new ObjectNotFoundError(id) : error)),
    async remove(id: unknown, request: Promise<unknown>): Promise<void> {
      await unlessDone(request, () => fetch().then(() => !isHeld(id)));
    },
  };
}
