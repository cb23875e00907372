import { shortText } from '../../core/text/long-text.ts';
import { fromJson, isRecord, safeKeys } from '../../core/utils/records.ts';

type Role = 'CALLING' | 'CALLED' | 'CONNECTED' | 'OTHER' | 'ORIG_DEST' | 'DROPPED';

type Field =
  | `DI2_${Role}_DEVICE_${'DN' | 'NAME'}`
  | 'DI2_DROPPED_DEVICE_PRIV_DN'
  | 'EVENT__NAME'
  | 'SESSION_ID'
  | 'EVENT_TIME'
  | 'EVENT_CAUSE_TEXT'
  | 'ALLOWED_FEATURES'
  | 'EVENT_CALL_ID'
  | 'MONITOR_ID'
  | 'THIS_DEVICE_NUM'
  | 'GLOBAL_CALL_ID'
  | 'PRIMARY_CALL_ID'
  | 'SECONDARY_CALL_ID'
  | 'PARTIES'
  | 'GROUP_NUMBER'
  | 'GROUP_NAME'
  | 'DI_ACD_AGENT_GROUP_DN'
  | 'DI_ACD_AGENT_GROUP_NAME'
  | 'DIALED_DIGITS'
  | 'EHDU_NUMBER'
  | 'EHDU_FLAG'
  | 'displayOption'
  | 'notificationVisibleTime';

/** One change of a call on one of the user's phones, as the server reports it. Every value is a text. */
export type CtiCallEvent = Readonly<Partial<Record<Field, string>>>;

const ofSomebody = /_(DN|NAME|NUM|NUMBER)$/;
/** The events that tell whom the user calls. */
const ofOwnDial = /^Call(Originated|Delivered)Event$/;

/**
 * Reads an event; undefined if the text holds no record. Numbers become texts, and other types are left out. The called
 * number is the fallback for `DIALED_DIGITS`.
 */
export function readCtiEvent(json: string): CtiCallEvent | undefined {
  const received = fromJson(json);
  if (!isRecord(received)) return undefined;
  const event: Record<string, string> = {};
  for (const name of safeKeys(received)) {
    const value = received[name];
    if (typeof value !== 'string' && typeof value !== 'number' && value !== true) continue;
    event[name] = ofSomebody.test(name) ? shortText(String(value)) : String(value);
  }
  const called = event.DI2_CALLED_DEVICE_DN || event.DI2_OTHER_DEVICE_DN;
  if (called && ofOwnDial.test(event.EVENT__NAME ?? '')) event.DIALED_DIGITS ||= called;
  return event;
}

/** The time on the server's clock, whose unit servers differ in; NaN if there is none. */
export const timeOf = ({ EVENT_TIME }: CtiCallEvent): number => parseInt(EVENT_TIME ?? '', 10);

/** The mask has 32 bits without a sign: the highest is in use. */
export function maskOf(event: CtiCallEvent | undefined): number {
  return Number(event?.ALLOWED_FEATURES) >>> 0;
}

export function allows(event: CtiCallEvent | undefined, features: number): boolean {
  return (maskOf(event) & features) !== 0;
}

/** All sessions of a call share what stands before the first "_" of their ids. */
export function ctiCallIdOf(sessionId: string): string {
  return sessionId.split('_', 1)[0]!;
}
