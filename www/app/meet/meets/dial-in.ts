import type { JoinAnswer, MeetRecord } from './record.ts';

export interface DialInEntry {
  /** The whole dial string. */
  number: string;
  label: string;
  phoneNumber: string;
}

const USUAL_PAUSES = 2;
/** The bridge greets before it listens. */
const GREETING_PAUSES = 2;

/** The keys for a channel's meet. */
export function meetCode({ personalId, isAccessCodeRequiredFirst: asksFirst }: JoinAnswer): string {
  return `${asksFirst === false ? '' : '*'}${personalId}#`;
}

/** The keys for an ad-hoc conference. */
export function adhocCode({ participantId = '' }: MeetRecord, { personalId }: JoinAnswer): string {
  return `${participantId}0${personalId}#`;
}

/** The shortest number first: that is the one inside the company. */
export function dialInEntries(meet: MeetRecord, code: string, pauseSetting?: unknown): DialInEntry[] {
  const pauses = parseInt(String(pauseSetting), 10);
  const pause = ','.repeat((Number.isNaN(pauses) ? USUAL_PAUSES : Math.max(pauses, 0)) + GREETING_PAUSES);
  const { dialInNumbers = [], dialingPrefix = '', maxExtensionLength } = meet;
  return dialInNumbers
    .map(({ phoneNumber, phoneNumberLabel }) => {
      const prefix = phoneNumber.length < Number(maxExtensionLength) ? dialingPrefix : '';
      const label = phoneNumberLabel ? `${phoneNumberLabel}: ${phoneNumber}` : phoneNumber;
      return { number: prefix + phoneNumber + pause + code, label, phoneNumber };
    })
    .sort((a, b) => a.phoneNumber.length - b.phoneNumber.length);
}
