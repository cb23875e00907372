import { Messenger } from '../../core/bus.ts';

/** The bus message that tells of a change; its type says of what. */
export const CHANGE_MESSAGE = 'userModel';

export const changes = {
  ACCOUNT_UPDATED: 'account',
  CONTACT_UPDATED: 'contact',
  DESTINATIONS_UPDATED: 'destinations',
  FEATURES_UPDATED: 'features',
} as const;

/** Listeners hear of it after the current step. */
export function tell(type: (typeof changes)[keyof typeof changes], details?: object): void {
  Messenger.postBroadcastMessage({ name: CHANGE_MESSAGE, type, ...details });
}
