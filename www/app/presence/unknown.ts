import { union } from 'es-toolkit';
import { getUserLogin } from '../server/user/identity.ts';
import { known } from './known.ts';
import { paint } from './paint.ts';
import type { PresenceRecord } from './record.ts';

/** Shows people as unknown of whom nobody tells any longer, also in the rows that still show how they were. */
export function showAsUnknown(logins: readonly string[]): void {
  const lost = logins.flatMap((login) => known.get(login) ?? []).map(asUnknown);
  for (const record of lost) known.set(record.id, record);
  paint(lost);
}

/**
 * Without a link nobody tells who has left or is on the phone: what the server said last would soon be untrue. The next
 * link brings everybody's presence anew.
 */
export function showOthersAsUnknown(): void {
  showAsUnknown([...known.keys()].filter((login) => login !== getUserLogin()));
}

/** A record that leaves open how somebody is, but not whether they can be written to or hide: that hardly changes. */
function asUnknown({ id, notification = {} }: PresenceRecord): PresenceRecord {
  const { availabilities, presencePrivacyValue = 'false' } = notification;
  const availability = union(availabilities?.availability ?? [], ['AvailableCall']);
  return {
    id,
    notification: { telephonyState: 'unknown', availabilities: { availability }, presencePrivacyValue },
  };
}
