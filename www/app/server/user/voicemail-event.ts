/** "MWI_ON" means that the voicemail system has messages for the user. */
export type WaitingEvent = 'MWI_ON' | 'MWI_OFF';

/** What the start of voicemail depends on, and an event that came before the account was known. */
export const mwiEventObject: {
  seen: boolean;
  message?: WaitingEvent | '';
  notifyVoiceMailMessages?: (event: WaitingEvent) => unknown;
  skipSetVoicemailCountOnStart?: boolean;
} = { seen: false };
