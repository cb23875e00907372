import { shortText } from '../../core/text/long-text.ts';
import { numbersIn } from '../../core/text/phone-text.ts';
import { asText, isRecord, withFlags } from '../../core/utils/records.ts';
import type { ContactFull } from './types.ts';

interface Loose {
  [field: string]: unknown;
}

const names = ['firstName', 'lastName', 'companyName', 'title'] as const;
const partsOfEntries = ['name', 'number', 'address', 'login', 'attributeValue'];

/**
 * Brings contacts from outside into the one form that the app reads. Those without an id are left out. Wherever there is
 * a list, one of a single entry may come as that entry.
 */
export function readContacts(records: unknown): ContactFull[] {
  return [records].flat().filter(isRecord).filter(hasId).map(readContact);
}

/** Changes the record itself. The directory's file has plain lists in some places, and spells one name differently. */
function readContact(record: Loose): ContactFull {
  const info = record.accountAdditionalInfoList;
  const contact = Object.assign(record as unknown as ContactFull, {
    id: asText(record.id),
    phones: { phone: listIn(record.phones, 'phone') },
    emails: { email: listIn(record.emails, 'email') },
    presences: { presence: listIn(record.presences, 'presence') },
    accountAdditionalInfoList: { accountAdditionalInfo: listIn(info, 'accountAdditionalInfo') },
  });
  for (const name of names) if (contact[name]) contact[name] = shortText(asText(contact[name]).normalize());
  const { phones, emails, presences, accountAdditionalInfoList: others } = contact;
  for (const phone of phones.phone) {
    Object.assign(phone, withFlags(phone, 'published'), { number: shortText(asText(phone.number)) });
    if (Array.isArray(phone.deviceTypes)) phone.deviceTypes = { attribute: phone.deviceTypes };
  }
  phones.phone = phones.phone.flatMap((phone) =>
    numbersIn(phone.number ?? '').map((number) => ({ ...phone, number })),
  );
  for (const address of emails.email) Object.assign(address, withFlags(address, 'preferred'));
  for (const entry of [phones.phone, emails.email, presences.presence, others.accountAdditionalInfo].flat())
    for (const name of partsOfEntries) if (entry[name]) entry[name] = shortText(asText(entry[name]));
  for (const presence of contact.presences.presence) {
    if (presence.presenceType === 'VORLUND_RAD') presence.presenceType = 'VorlundRAD';
  }
  return contact;
}

function listIn(value: unknown, name: string): Loose[] {
  const list = Array.isArray(value) || isEntry(value) ? value : isRecord(value) && value[name];
  return [list].flat().filter(isRecord);
}

const isEntry = (value: unknown): boolean => isRecord(value) && partsOfEntries.some((part) => part in value);

const hasId = ({ id }: Loose): boolean => asText(id) !== '';
