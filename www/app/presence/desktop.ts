import { build } from '../core/build.ts';
import { slots } from '../core/slots.ts';
import { createCalCodeRaw } from './calendar-code.ts';
import { CONTACTS } from '../store/contacts/index.ts';
import type { PresenceNotification, PresenceRecord } from './record.ts';

/** In ms after the start. */
const QUESTION_DELAY = 15_000;

/**
 * Asks a Windows desktop which program it has chosen for chats: it shows colleagues' presence in other programs, too.
 */
export function askForProvider(): void {
  if (build.win10) setTimeout(() => slots.PLATFORM_PLUGIN?.getDefaultIMProvider(), QUESTION_DELAY);
}

export function tellDesktop({ id, source, notification }: PresenceRecord): void {
  if (!build.win10 || source !== 'pres') return;
  const contact = CONTACTS.getContactByLogin(id);
  const address = contact ? CONTACTS.getPreferredEmail(contact) : '';
  const isPrivate = notification?.presencePrivacyValue === 'true';
  const status = isPrivate ? '' : (notification?.statusName ?? '');
  slots.PLATFORM_PLUGIN?.updateStatus(address, desktopColour(notification), status);
}

/** Codes of calendar entries: from `ENGAGED` on, somebody is busy. */
const ENGAGED = 2;
const OUT_OF_OFFICE = 4;

/** What the desktop calls the state. */
export function desktopColour(notification?: PresenceNotification): string {
  if (!notification) return 'grey';
  const kinds = notification.availabilities?.availability ?? [];
  const stateOf = (kind: string, state = '') => (kinds.includes(kind) && state.toLowerCase()) || 'offline';
  const chat = stateOf('AvailableIM', notification.imState);
  const calendar = createCalCodeRaw(notification.calendarAdv ?? '');
  const isOut = calendar === OUT_OF_OFFICE;
  switch (stateOf('AvailableCall', notification.telephonyState)) {
    case 'idle':
      if (isOut) return 'arrow';
      if (chat === 'offline') return 'grey';
      if (calendar >= ENGAGED) return 'red';
      return chat === 'away' ? 'yellow' : 'green';
    case 'ringing':
    case 'offhook':
    case 'in a call':
      return isOut ? 'arrow' : 'red';
    case 'dnd':
      return 'dnd';
    case 'offline':
      return notification.presencePrivacyValue === 'true' ? 'none' : 'grey';
    default:
      return 'grey';
  }
}
