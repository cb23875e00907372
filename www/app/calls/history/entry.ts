import { pick } from 'es-toolkit';
import { Locale } from '../../core/locale.ts';
import { shortText } from '../../core/text/long-text.ts';
import { PRIVATE_NUMBER } from '../../core/text/unpublished-numbers.ts';
import { asText, asTime, isTrue } from '../../core/utils/records.ts';
import { isMinServer } from '../../server/settings/versions/compare.ts';
import { longestExtension } from '../../server/user/account-record.ts';
import { user } from '../../server/user/state.ts';
import { CONTACTS } from '../../store/contacts/index.ts';
import type { ContactLite, HighlightSection } from '../../store/contacts/types.ts';
import type { CallEntry, CallListType } from '../../store/datastore.ts';
import { PHONE_CACHE } from '../../store/numbers/phone-index.ts';

export type { CallListType };

/** A call as the server sends it, or as the device has kept it. */
export type CallRecord = CallEntry & { departmentName?: string };

/** One call of the history. */
export class CallLogItem {
  id: string;
  type: CallListType;
  firstName: string;
  lastName: string;
  phoneNumber: string;
  /** Set only if the directory knows the other side. */
  contactId: string | undefined;
  contact: ContactLite | null | undefined;
  device: string;
  /** How long the call took, as it is shown. */
  duration: string | undefined;
  /** The server's text, which sorts as time does. */
  date: string;
  /** In ms since 1970. */
  time: number;
  sessionUuid: string;
  /** A missed call that the user hasn't seen. */
  unread: boolean;
  companyName: string;
  departmentName: string;
  unpublished = false;
  callerDisplayName: string | undefined;
  highlightSection: HighlightSection | undefined;

  constructor(record: CallRecord) {
    this.type = record.type;
    this.lastName = shortText(asText(record.lastName));
    this.phoneNumber = shortText(asText(record.phoneNumber));
    const isWithheld = this.phoneNumber === PRIVATE_NUMBER && this.type !== 'OUTGOING';
    const isNamed = this.lastName || (this.phoneNumber && !isWithheld);
    this.firstName = shortText(asText(record.firstName)) || (isNamed ? '' : Locale.S.UnknownCaller);
    this.contact = (record.contactId && CONTACTS.getContactById(asText(record.contactId))) || undefined;
    this.contactId = this.contact?.id;
    this.device = asText(record.device);
    this.duration = this.convertCallDuration(asText(record.duration));
    this.date = asText(record.date);
    this.time = asTime(this.date);
    this.sessionUuid = asText(record.sessionUuid);
    // By their ids, lists tell new calls from known ones.
    this.id = asText(record.id) || `${this.sessionUuid} ${this.time}`;
    this.unread = isTrue(record.unread);
    this.companyName = shortText(asText(record.companyName));
    this.departmentName = shortText(asText(record.departmentName));
  }

  /** "PT2M3.000S" gives "(02:03)". Any other text stays as it is, and a call without length has none. */
  convertCallDuration(text?: string): string | undefined {
    const parts = /^PT(?:(\d+)H)?(?:(\d+)M)?(\d+).000S$/.exec(text ?? '');
    if (!parts) return text || undefined;
    const [, hours, minutes = '0', seconds] = parts;
    const shown = [hours, minutes, seconds].flatMap((part) => part?.padStart(2, '0') ?? []).join(':');
    return shown === '00:00' ? undefined : `(${shown})`;
  }

  /** The number to dial back. A "-" before it keeps the rules for dialling from changing it. */
  getNumber(): string {
    const { phoneNumber, contactId = '', type } = this;
    if (!phoneNumber) return '';
    const plain = phoneNumber.replace(/^-/, '');
    const prefixed = withPeerPrefix(plain, contactId);
    const contact = prefixed && CONTACTS.getContactById(contactId);
    const phones = contact ? CONTACTS.getPhones(contact) : [];
    if (phones.includes(prefixed)) return prefixed;
    // Where the server doesn't tell how long extensions are, the directory's numbers have no prefix.
    const ownPrefix = user.account.extensionLength ? '' : CONTACTS.getPNI(contactId);
    const hasPrefix = phones.some((phone) => ownPrefix + phone === plain);
    const number = prefixed && !hasPrefix ? phoneNumber.replace(plain, prefixed) : phoneNumber;
    const isLiteral = user.account.pbxType === 'VORLUND_7710' ? type === 'OUTGOING' : isMinServer('7.3.');
    return isLiteral ? `-${number}` : number;
  }

  /** The contact on the other side. Having dialled an unpublished number doesn't tell whose it is. */
  getContact(lookUp = false): ContactLite | null {
    if (this.unpublished && this.type === 'OUTGOING') {
      return user.account.pbxType === 'KOLBREK_Q8820' ? PHONE_CACHE.getContact(this.phoneNumber) : null;
    }
    if (this.contact && !lookUp) return this.contact;
    return (
      (this.contactId && CONTACTS.getContactById(this.contactId)) || PHONE_CACHE.getContact(this.phoneNumber)
    );
  }
}

/** The number behind the prefix of the contact’s node; empty without one, or if it can’t be an extension. */
function withPeerPrefix(number: string, contactId: string): string {
  const prefix = CONTACTS.getPNI(contactId);
  const isExtension = prefix.length + number.length <= longestExtension(user.account);
  return prefix && isExtension ? prefix + number : '';
}

/** What the device keeps of a call, in this order. */
// prettier-ignore
const storedFields = ['id', 'type', 'firstName', 'lastName', 'phoneNumber', 'contactId', 'device', 'duration', 'date', 'time', 'sessionUuid', 'unread', 'companyName'] as const;

export const storedRecord = (call: CallLogItem): CallEntry => pick(call, storedFields);

export const isStoredAlike = (call: CallLogItem, other: CallLogItem): boolean =>
  storedFields.every((field) => Object.is(call[field], other[field]));

/** A copy for a screen, which tells no more than the user may know. Its contact is the directory's own record. */
export function handOut(call: CallLogItem): CallLogItem {
  const copy: CallLogItem = Object.assign(Object.create(CallLogItem.prototype), call);
  const shown = CONTACTS.obfuscatedNumber(call.phoneNumber);
  copy.unpublished = CONTACTS.isObfuscatedNumber(shown);
  if (!copy.unpublished || call.type !== 'OUTGOING') return copy;
  if (user.account.pbxType === 'VORLUND_7710' && shown === PRIVATE_NUMBER) return copy;
  const nobody = { contactId: undefined, contact: undefined, callerDisplayName: undefined };
  return Object.assign(copy, nobody, { firstName: call.phoneNumber, lastName: '' });
}
