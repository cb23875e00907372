import { post } from '../../core/bus.ts';
import type { OwnContact } from './state.ts';

/** The bus message that tells of a change; its type says of what. */
export const CHANGE_MESSAGE = 'userModel' as const;

export const changes = {
  ACCOUNT_UPDATED: 'account',
  CONTACT_UPDATED: 'contact',
  DESTINATIONS_UPDATED: 'destinations',
  FEATURES_UPDATED: 'features',
} as const;

export type AccountChange =
  { type: 'account' | 'destinations' | 'features' } | { type: 'contact'; contact: OwnContact };

/** Listeners hear of it after the current step. */
export function tell(change: AccountChange): void {
  post(CHANGE_MESSAGE, change);
}
