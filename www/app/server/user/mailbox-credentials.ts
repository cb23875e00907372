import { get as getSetting } from '../../core/settings/lookup.ts';
import { user } from './state.ts';

/** The mailbox's number and PIN. Values from the extended settings, for supporters, come before the account's. */
export function numberAndPin(): [mailbox: string, pin: string] {
  const { voiceMailbox = '', vmPassword = '' } = user.account;
  return [getSetting('voicemailNumber') || voiceMailbox, getSetting('voicemailPIN') || vmPassword];
}
