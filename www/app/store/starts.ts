import { Deferred } from '../core/deferred.ts';
import type { StoreLifecycle } from './datastore.ts';

/** What a start rejects with in a browser that keeps the database from opening. */
export const NO_STORAGE = 'FFPrivateWindow';

/** One start at a time. Whoever waits for the database waits for the last one: it may empty what the first opened. */
export function startsInTurn(
  begin: (clean: boolean) => Promise<void>,
): Pick<StoreLifecycle, 'onStart' | 'getInitPromise'> {
  let ready = newWait();
  let start: Promise<void> = Promise.resolve();
  return {
    getInitPromise: () => ready.promise,
    onStart(clean = false) {
      if (ready.settled) ready = newWait();
      const begun = start.then(
        () => begin(clean),
        () => begin(clean),
      );
      start = begun;
      begun.then(
        () => start === begun && ready.resolve(),
        (reason) => start === begun && ready.reject(reason),
      );
      return begun;
    },
  };
}

/** Whoever began the work hears of a failure; the others may. */
export function newWait(): Deferred {
  const wait = new Deferred();
  wait.promise.catch(() => {});
  return wait;
}
