import { post } from '../../core/bus.ts';
import type { OwnContact } from './state.ts';

/** The bus message that tells of a change of the user's data. Its type says which. */
export const CHANGE_MESSAGE = 'userModel' as const;

export const changes = {
  ACCOUNT_UPDATED: 'account',
  CONTACT_UPDATED: 'contact',
  DESTINATIONS_UPDATED: 'destinations',
  FEATURES_UPDATED: 'features',
} as const;

export type AccountChange =
  { type: 'account' | 'destinations' | 'features' } | { type: 'contact'; contact: OwnContact };

/** Tells of a change on the bus, after the current step. */
export function tell(change: AccountChange): void {
  post(CHANGE_MESSAGE, change);
}
