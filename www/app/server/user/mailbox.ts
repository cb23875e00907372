import { get as getSetting } from '../../core/settings/lookup.ts';
import { user } from './state.ts';

/** What a supporter has entered in the extended settings comes before the account's. */
export function numberAndPin(): [mailbox: string, pin: string] {
  const { voiceMailbox = '', vmPassword = '' } = user.account;
  return [getSetting('voicemailNumber') || voiceMailbox, getSetting('voicemailPIN') || vmPassword];
}
