import { get as getSetting } from '../../core/settings/lookup.ts';
import { user } from './state.ts';

/** The PIN that has opened the mailbox, until the account has it. */
export const opened = { pin: '' };

/** What a supporter has entered in the extended settings comes before the account's. */
export function numberAndPin(): [mailbox: string, pin: string] {
  const { voiceMailbox = '', vmPassword = '' } = user.account;
  return [
    getSetting('voicemailNumber') || voiceMailbox,
    getSetting('voicemailPIN') || opened.pin || vmPassword,
  ];
}
