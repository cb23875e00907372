import { compareCodeUnits } from '../../core/text/names.ts';
import { urlAt } from '../../server/http/server.ts';
import { zamServer } from '../../server/settings/account.ts';
import { getServerVersion } from '../../server/settings/versions/known-version.ts';
import { USER } from '../../server/user/index.ts';

import { departmentOf } from './rows.ts';
import type { ContactFull, ContactLite, ContactSearchEntry, ExternalContact } from './types.ts';
import { IMAGE_CACHE } from '../image-cache.ts';
import { getPNI, setPeerPrefixes, updatePNI } from '../numbers/peer-prefixes.ts';
import { removeFormattingFromPhoneNumbers, withoutFormatting } from '../../core/text/phone-text.ts';
import { addExternalEntries, addSearchEntries, type ExternalMapping } from './search-entries.ts';
import {
  isUnpublished,
  PRIVATE_NUMBER,
  setUnpublished,
  unpublishedNumbers,
} from '../../core/text/unpublished-numbers.ts';

/** A lite record, a full one or a hit from another company's directory. */
type AnyContact = ContactLite | ExternalContact | ContactFull;

const copied = [
  'pictureUrl',
  'devicePictureUrl',
  'primaryEmail',
  'channelsServiceEnabled',
  '_isPersonal',
  'ferrunGuid',
] as const;

/** Makes contacts ready for lists and searches, and tells what they hold. */
export const ContactHelper = {
  processContact,
  setContactSearchString,
  setContactPresence,
  getDepartmentName: departmentOf,

  updatePNI,
  getPNI,
  set peerPrefixes(byNode: Readonly<Record<string, string>>) {
    setPeerPrefixes(byNode);
  },

  getImageUrl,
  removeImage,
  getPhones,
  getPhonesWithLabel,
  getPrimPhone,
  hasPublishedNumber,
  getEmails,
  getPrimEmail,
  getPreferredEmail,
  anyoneHasPrimEmail,

  removeFormattingFromPhoneNumbers,
  setUnpublished,
  isUnpublished,
  PRIVATE_NUMBER,
  unpublishedNumbers,
  obfuscatedNumber,
  isObfuscatedNumber,

  sort,
};

/** Makes the lite record of a full one. The prefix is what is dialled before the extensions of the contact's node. */
export function processContact(full: ContactFull, prefix = ''): ContactLite {
  if (typeof full.firstName !== 'string') full.firstName = '';
  if (typeof full.lastName !== 'string') full.lastName = '';
  const lite = { id: full.id, departmentName: departmentOf(full) } as ContactLite;
  for (const field of copied) if (full[field]) Object.assign(lite, { [field]: full[field] });
  setContactSearchString(full, lite, undefined, prefix);
  setContactPresence(full, lite);
  return lite;
}

function setContactSearchString(
  source: ContactFull,
  target: ContactLite,
  mapping?: undefined,
  prefix?: string,
): void;
function setContactSearchString(source: object, target: ExternalContact, mapping: ExternalMapping): void;
function setContactSearchString(
  source: object,
  target: ContactLite | ExternalContact,
  mapping?: ExternalMapping,
  prefix?: string,
): void {
  if (mapping) addExternalEntries(source, target as ExternalContact, mapping);
  else addSearchEntries(source as ContactFull, target as ContactLite, prefix);
}

function setContactPresence(full: ContactFull, lite: ContactLite): void {
  const presences = full.presences?.presence ?? [];
  const login = presences.find(({ presenceType }) => presenceType === 'VorlundRAD')?.login;
  if (login) lite.login = login;
}

/** The address of the contact's picture, which is also its name in the image cache. */
export function getImageUrl(contact?: AnyContact | null): string {
  if (!contact) return '';
  if ('devicePictureUrl' in contact && contact.devicePictureUrl) return contact.devicePictureUrl;
  if (getServerVersion().startsWith('7.0')) return contact.pictureUrl ?? '';
  return urlAt(zamServer(), `/kvt/fs/contact/${encodeURIComponent(contact.id)}/image`);
}

export async function removeImage(contact: AnyContact): Promise<void> {
  await IMAGE_CACHE.remove(getImageUrl(contact));
}

export function getPhones(contact: object, publishedOnly = false): string[] {
  return getPhonesWithLabel(contact, publishedOnly).map(({ number }) => number);
}

export function getPrimPhone(contact: object, publishedOnly = false): string | null {
  return getPhones(contact, publishedOnly)[0] ?? null;
}

export function hasPublishedNumber(contact: AnyContact): boolean {
  return getPhones(contact, true).length > 0;
}

export function getPhonesWithLabel(
  contact: object,
  publishedOnly = false,
): { label: string; number: string }[] {
  const phones = isLite(contact)
    ? entriesOf(contact, 'phone').map(([number, , , label = '']) => ({ label, number }))
    : isFull(contact)
      ? (contact.phones?.phone ?? []).map(({ name = '', number = '' }) => ({ label: name, number }))
      : [];
  return phones.filter(({ number }) => number && !(publishedOnly && isUnpublished(number)));
}

export function getEmails(contact: object): string[] {
  return emailsOf(contact).map(({ address }) => address);
}

export function getPrimEmail(contact: object): string | null {
  return getEmails(contact)[0] ?? null;
}

export function getPreferredEmail(contact: object): string {
  const emails = emailsOf(contact);
  return (emails.find(({ preferred }) => preferred) ?? emails[0])?.address ?? '';
}

/** Whether anybody of these except the user has an e-mail address. */
export function anyoneHasPrimEmail(contacts: readonly ContactLite[]): boolean {
  return contacts.some((contact) => contact.login !== USER.getUserLogin() && getEmails(contact).length > 0);
}

function emailsOf(contact: object): { address: string; preferred: boolean }[] {
  const emails = isLite(contact)
    ? entriesOf(contact, 'email').map(([address, , , , preferred]) => ({ address, preferred }))
    : isFull(contact)
      ? (contact.emails?.email ?? [])
      : [];
  return emails.flatMap(({ address, preferred }) =>
    address ? [{ address, preferred: Boolean(preferred) }] : [],
  );
}

function entriesOf(contact: ContactLite | ExternalContact, wanted: string): ContactSearchEntry[] {
  return contact._searchList.filter(([, , kind]) => kind === wanted);
}

/** The number as a screen shows it. If a contact is given, only that contact's private numbers are hidden. */
export function obfuscatedNumber(number: string, contact?: Partial<ContactLite> | null): string {
  const own = contact?.unpublishedNumbers;
  const isHidden = own
    ? own.some((hidden) => withoutFormatting(hidden) === withoutFormatting(number))
    : isUnpublished(number);
  return isHidden ? PRIVATE_NUMBER : number;
}

/** Whether a text stands for a hidden number. */
export function isObfuscatedNumber(text: string): boolean {
  return !/\d/.test(text) && text.includes(PRIVATE_NUMBER);
}

/** Sorts the given list itself. */
export function sort(contacts: ContactLite[]): ContactLite[] {
  return contacts.sort((a, b) => compareCodeUnits(a._searchString, b._searchString));
}

function isLite(value: unknown): value is ContactLite | ExternalContact {
  return has(value, '_searchList');
}

function isFull(value: unknown): value is ContactFull {
  return has(value, 'phones');
}

function has(value: unknown, field: string): boolean {
  return typeof value === 'object' && value !== null && field in value;
}
