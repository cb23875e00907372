import { createCalCode } from '../../presence/calendar-code.ts';
import { Locale } from '../../core/locale.ts';
import { STATUS } from '../../presence/status/index.ts';
import { getUserLogin } from '../../server/user/identity.ts';
import { isBasicUser } from '../../server/user/rights.ts';
import { PRESENCE } from '../../presence/index.ts';
import type { PresenceRecord } from '../../presence/record.ts';
import type { Person } from '../records.ts';

/** The last known presence. People of other companies, and those of the device's address book, have none. */
export function presenceOf(contact: Person | null): PresenceRecord | null {
  return PRESENCE.getCachedPresence(contact);
}

/** Whether a chat can be offered: also to those who hide whether they are there. */
export function isReachableForChat(contact: Person): boolean {
  return PRESENCE.isContactPresencePrivacyEnabled(contact) || PRESENCE.isAvailableIM(contact);
}

interface PresenceTexts {
  status: string;
  /** The person's status in their own words. */
  message: string;
  calendar: string;
}

/** The texts about somebody's presence. They follow from these two alone, so a row keeps nothing of other people. */
export function presenceTexts(contact: Person | null, presence: PresenceRecord | null): PresenceTexts {
  const { statusName, inlineText, calendarAdv } = presence?.notification ?? {};
  const tells = Boolean(contact && presence && !isBasicUser());
  return {
    status: tells ? statusName || Locale.S.StatusUnknown : '',
    message: tells && typeof inlineText === 'string' ? inlineText : '',
    calendar: contact && calendarAdv && showsCalendar(contact) ? createCalCode(calendarAdv) : '',
  };
}

/** Whether the calendar's text is shown. For the user's own entry, a setting decides. */
function showsCalendar({ login }: Person): boolean {
  if (login !== getUserLogin()) return true;
  const { calstatusEnabled, advisoryEnabled } = STATUS.getCalCredentials() ?? {};
  return !isBasicUser() && Number(calstatusEnabled) === 1 && Number(advisoryEnabled) === 1;
}
