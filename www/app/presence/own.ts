import { post } from '../core/bus.ts';
import { nullFunc } from '../core/namespace.ts';
import { CALLS } from '../calls/index.ts';
import { SERVICES } from '../server/services/index.ts';
import { USER } from '../server/user/index.ts';
import { PSP } from '../softphone/index.ts';
import { isSameRecord, USER_PRESENCE_CHANGED, type PresenceRecord } from './record.ts';

/** Takes the user's own presence. It says which of their phones are there, and other models follow it. */
export function takeOwnPresence(record: PresenceRecord): void {
  const before = USER.presence;
  if (before && isSameRecord(before, record)) return;
  const { notification } = record;
  // Whoever starts the app is at the keys.
  if (!before && notification?.imState === 'Away') SERVICES.setImStatus('Idle').catch(nullFunc);
  USER.presence = record;
  const wasLineOnline = isLineOnline();
  USER.getOnlineDestinations();
  // Nobody is told that another device has given up the softphone's line, but the line goes offline then. It is asked
  // for at once, while the server still knows the line of a computer that only sleeps or starts anew.
  if (wasLineOnline && !isLineOnline()) void PSP.lookForLine();
  if (notification) CALLS.handlePresenceStateChange(notification);
  post(USER_PRESENCE_CHANGED, { presence: record });
}

/** Whether some device has the softphone's line on. */
export function isLineOnline(): boolean {
  return Boolean(USER.destinations?.some(({ clHasSoftphone, clIsOnline }) => clHasSoftphone && clIsOnline));
}
