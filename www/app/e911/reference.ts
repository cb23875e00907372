import { LOG } from '../core/log.ts';
import { LOCATION_KEY, TAG } from './constants.ts';

/**
 * The location's reference, and when it runs out. The store has a copy for hosts only: it may be full, cleared, or
 * written by another window.
 */
let kept: string | undefined;
let expires = Infinity;

/** What an emergency call carries. Empty while the location is unknown; none without the service. */
export function locationReference(): string | undefined {
  return hasRunOut() ? '' : kept;
}

/** Whether the location has run out. On a computer that has just woken up, it may not be withdrawn yet. */
export function hasRunOut(): boolean {
  return expires <= Date.now();
}

/** Keeps the reference, here and in the store. Not every provider's references run out. */
export function keepReference(reference: string | undefined, until = ''): void {
  kept = reference;
  expires = Date.parse(until) || Infinity;
  // Where the store is full, the old reference must go all the same.
  globalThis.localStorage?.removeItem(LOCATION_KEY);
  try {
    if (reference !== undefined) localStorage.setItem(LOCATION_KEY, reference);
  } catch (error) {
    LOG.e(TAG, `The location could not be stored: ${error}`);
  }
}
