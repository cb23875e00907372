import { USER } from '../server/user/index.ts';
import type { PresenceRecord } from './record.ts';

/** Somebody's login, or who has it. People without one have no presence. */
export type Watchable = string | { readonly login?: string };

/** The last that the server has said, by login. */
export const known = new Map<string, PresenceRecord>();

export function loginOf(person?: Watchable | null): string {
  return (typeof person === 'string' ? person : person?.login) ?? '';
}

export function getCachedPresence(person?: Watchable | null): PresenceRecord | null {
  return known.get(loginOf(person)) ?? null;
}

/** Whether somebody else can be written to. */
export function isAvailableIM(person?: Watchable | null): boolean {
  return isAvailable(person, 'AvailableIM');
}

export function isAvailableVideo(person?: Watchable | null): boolean {
  return isAvailable(person, 'AvailableVideo');
}

/** Whether somebody else can be written to, but isn't at the keys. */
export function isImPresenceAway(person?: Watchable | null): boolean {
  const isAway = getCachedPresence(person)?.notification?.imState === 'Away';
  return isAway && isAvailableIM(person) && !isContactPresencePrivacyEnabled(person);
}

/** Whether somebody else hides their presence from the user. */
export function isContactPresencePrivacyEnabled(person?: Watchable | null): boolean {
  return ofOther(person)?.presencePrivacyValue === 'true';
}

function isAvailable(person: Watchable | null | undefined, kind: string): boolean {
  return ofOther(person)?.availabilities?.availability?.includes(kind) ?? false;
}

function ofOther(person?: Watchable | null): PresenceRecord['notification'] {
  return loginOf(person) === USER.getUserLogin() ? undefined : getCachedPresence(person)?.notification;
}
