import { union } from 'es-toolkit';
import { known } from './known.ts';
import { paint } from './paint.ts';
import type { PresenceRecord } from './record.ts';

/** Nobody tells of these people any longer. Rows that still show them take back how they were. */
export function showAsUnknown(logins: readonly string[]): void {
  const lost = logins.flatMap((login) => known.get(login) ?? []).map(asUnknown);
  for (const record of lost) known.set(record.id, record);
  paint(lost);
}

/** Whether somebody can be written to, and whether they hide, hardly changes. */
function asUnknown({ id, notification = {} }: PresenceRecord): PresenceRecord {
  const { availabilities, presencePrivacyValue = 'false' } = notification;
  const availability = union(availabilities?.availability ?? [], ['AvailableCall']);
  return {
    id,
    notification: { telephonyState: 'unknown', availabilities: { availability }, presencePrivacyValue },
  };
}
