import { union } from 'es-toolkit';
import { getUserLogin } from '../server/user/identity.ts';
import { known } from './known.ts';
import { paint } from './paint.ts';
import type { PresenceRecord } from './record.ts';

/** Marks outdated presence as unknown, in the cache and in all rows. */
export function showAsUnknown(logins: readonly string[]): void {
  const lost = logins.flatMap((login) => known.get(login) ?? []).map(asUnknown);
  for (const record of lost) known.set(record.id, record);
  paint(lost);
}

/** Without a link, what is known becomes stale. The next session brings everybody's presence again. */
export function showOthersAsUnknown(): void {
  showAsUnknown([...known.keys()].filter((login) => login !== getUserLogin()));
}

/** A record with an unknown state. Whether the person can be written to or hides is kept, as that hardly changes. */
function asUnknown({ id, notification = {} }: PresenceRecord): PresenceRecord {
  const { availabilities, presencePrivacyValue = 'false' } = notification;
  const availability = union(availabilities?.availability ?? [], ['AvailableCall']);
  return {
    id,
    notification: { telephonyState: 'unknown', availabilities: { availability }, presencePrivacyValue },
  };
}
