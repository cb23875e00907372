import { post } from '../core/bus.ts';
import { nullFunc } from '../core/namespace.ts';
import { CALLS } from '../calls/index.ts';
import { SERVICES } from '../server/services/index.ts';
import { USER } from '../server/user/index.ts';
import { isSameRecord, USER_PRESENCE_CHANGED, type PresenceRecord } from './record.ts';

/** Takes the user's own presence. It says which of their phones are there, and other models follow it. */
export function takeOwnPresence(record: PresenceRecord): void {
  const before = USER.presence;
  if (before && isSameRecord(before, record)) return;
  const { notification } = record;
  // Whoever starts the app is at the keys.
  if (!before && notification?.imState === 'Away') SERVICES.setImStatus('Idle').catch(nullFunc);
  USER.presence = record;
  USER.getOnlineDestinations();
  if (notification) CALLS.handlePresenceStateChange(notification);
  post(USER_PRESENCE_CHANGED, { presence: record });
}
