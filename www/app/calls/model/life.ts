import { Messenger, type Message } from '../../core/bus.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { broadcastCallEvent } from './events.ts';
import { calls } from './state.ts';

/** The lists stay as they are: a call may have begun before the rest of the app was ready. */
export async function onStart(): Promise<void> {
  calls.debug = false;
  calls.debugLog = true;
  calls.acdMode = SETTINGS.isACD();
  Messenger.addAppMessageListenerFunc(followRecords);
}

/**
 * Gives running calls the new records after the user's phones or the directory were fetched again. Phones are compared
 * by identity: with stale records, a busy phone would pass for idle, or be listed twice. Only the directory knows who
 * calls, and which numbers are private.
 */
function followRecords(message: Message): void {
  const arePhones = message.name === 'userModel' && message.type === 'destinations';
  const isDirectory = message.name === 'contactsmodel' && message.type === 'syncdone';
  if (!arePhones && !isDirectory) return;
  const running = calls.currentCalls.slice();
  for (const call of running) {
    call.updateCtiDestinations();
    if (!call.contact) call.updateContacts();
  }
  for (const call of running)
    broadcastCallEvent('callUpdated', call, { sessionId: call.getFirstSession()?.sessionId });
}

/** The user's own presence says which of their phones can be used. */
export function handlePresenceStateChange(_presence?: object): void {
  if (calls.currentCtiCalls.length) broadcastCallEvent('callStateChanged', null, { isPresenceEvent: true });
}

/** The phone's own line has become busy, or free. */
export function handleDeviceStateChange(): void {
  broadcastCallEvent('deviceStateChanged', null);
}
