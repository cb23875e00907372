import { joined, type KnownLocation } from '../../libs/raybaum-location/model/records.ts';
import { LOG } from '../core/log.ts';
import { PSP } from '../softphone/index.ts';
import { LOCATION_KEY, TAG } from './constants.ts';

let known: KnownLocation | undefined;

/** Key, softphone, details and icon change together, so that they never tell different things. */
export function setLocation(location: KnownLocation | undefined, indicator?: HTMLElement): void {
  known = location;
  // Where the store is full, the old reference must go all the same.
  localStorage.removeItem(LOCATION_KEY);
  try {
    if (indicator) localStorage.setItem(LOCATION_KEY, location?.locationUri ?? '');
  } catch (error) {
    LOG.e(TAG, `The location could not be stored: ${error}`);
    known = undefined;
  }
  if (indicator) indicator.hidden = Boolean(known);
  PSP.updateRayBaumData();
}

/** What an earlier run has left is yesterday's place, or another user's. */
export function forgetStaleLocation(): void {
  if (!known) globalThis.localStorage?.removeItem(LOCATION_KEY);
}

/** The location in words, for the notice of an emergency call. */
export function getLocationDetails(): string | null {
  if (!known) return null;
  const { locationName, street, city, postalCode, state, country } = known;
  return joined(' - ', locationName, joined(', ', street, city, postalCode, state, country));
}
