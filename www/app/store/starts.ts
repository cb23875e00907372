import { Deferred } from '../core/deferred.ts';
import type { StoreLifecycle } from './datastore.ts';

/** The reason with which a start rejects in a browser that keeps the database from opening. */
export const NO_STORAGE = 'FFPrivateWindow';

/**
 * Runs one start at a time. Whoever waits for the database waits for the last start, as it may empty what an
 * earlier one has opened.
 */
export function startsInTurn(
  begin: (clean: boolean) => Promise<void>,
): Pick<StoreLifecycle, 'onStart' | 'getInitPromise'> {
  let ready = Deferred.unheard();
  let start: Promise<void> = Promise.resolve();
  return {
    getInitPromise: () => ready.promise,
    onStart(clean = false) {
      if (ready.settled) ready = Deferred.unheard();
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
