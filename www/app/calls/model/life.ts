import { SETTINGS } from '../../server/settings/index.ts';
import { broadcastCallEvent } from './events.ts';
import { calls } from './state.ts';

// What concerns the whole model.

/** The lists stay as they are: a call may have begun before the rest of the app was ready. */
export async function onStart(): Promise<void> {
  calls.debug = false;
  calls.debugLog = true;
  calls.acdMode = SETTINGS.isACD();
}

/** The user's own presence says which of their phones can be used. */
export function handlePresenceStateChange(_presence?: object): void {
  if (calls.currentCtiCalls.length) broadcastCallEvent('callStateChanged', null, { isPresenceEvent: true });
}

/** The phone's own line has become busy, or free. */
export function handleDeviceStateChange(): void {
  broadcastCallEvent('deviceStateChanged', null);
}
