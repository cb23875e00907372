import { isUnpublished } from '../../../core/text/unpublished-numbers.ts';
import {
  CHAT,
  EMAIL,
  PHONE,
  type ContactInformationItem,
} from '../../../items/person/contact-information-content.ts';
import { isSearchable, markKey } from '../../../store/contacts/marks.ts';
import type {
  ContactEmail,
  ContactFull,
  ContactPhone,
  ContactSearchEntry,
} from '../../../store/contacts/types.ts';

export interface DetailRow extends ContactInformationItem {
  /** What is dialled, or written to. */
  data: { number?: string; address?: string };
}

/** A lite record, a full one, or both in one. Other companies' people have their lists without a wrapper. */
export interface Described extends Omit<Partial<ContactFull>, 'phones' | 'emails'> {
  login?: string;
  pni?: string;
  _searchList?: readonly ContactSearchEntry[];
  phones?: { phone?: Phone[] } | Phone[];
  emails?: { email?: ContactEmail[] } | ContactEmail[];
  accountAdditionalInfo?: Partial<Record<string, string>>;
}

interface Phone extends Omit<ContactPhone, 'deviceTypes'> {
  deviceTypes?: { attribute?: unknown[] } | unknown[];
  /** The outside number behind an extension that leads there. */
  ehduNum?: string;
}

export interface Rules {
  /** Whether the call server says of each number if it is its own, and if that one is published. */
  tellsDeviceClass: boolean;
  showsChat: boolean;
  extensionLength: number;
}

/** Somebody's numbers and addresses, as far as they may be shown. */
export function detailRows(person: Described, rules: Rules): DetailRow[] {
  const rows = person._searchList
    ? rowsOfEntries(person, person._searchList, rules)
    : rowsOfRecord(person, rules);
  const { login } = person;
  if (login && !rows.some(({ type }) => type === CHAT)) rows.push(addressRow(CHAT, '', login));
  const showsChat = rules.showsChat && !rules.tellsDeviceClass;
  return rows.filter(({ type, address }) => address && (type !== CHAT || showsChat));
}

function addressRow(type: typeof EMAIL | typeof CHAT, name = '', address = ''): DetailRow {
  return { type, name, address, data: { address } };
}

function phoneRow(name = '', number = '', prefix = '', shown = number): DetailRow {
  const row: DetailRow = { type: PHONE, name, address: number, data: { number } };
  if (!prefix || !shown.startsWith(prefix)) return row;
  const bracketed = `(${prefix}) `;
  return { ...row, address: bracketed + shown.slice(prefix.length), pni: { number: prefix, bracketed } };
}

function rowsOfEntries(person: Described, entries: readonly ContactSearchEntry[], rules: Rules): DetailRow[] {
  const searched = entries.filter((entry) => isSearchable(entry, rules.tellsDeviceClass));
  return entries.flatMap((entry) => {
    const [value, , kind, label] = entry;
    const identifier = markKey(entry, searched.indexOf(entry));
    if (kind === 'email' || kind === 'presence')
      return { ...addressRow(kind === 'email' ? EMAIL : CHAT, label, value), identifier };
    if (kind !== 'phone' || isHidden(entry, rules)) return [];
    return { ...phoneRow(label, value, ...prefixOf(value, person, rules)), identifier };
  });
}

function isHidden([value, , , , , published, deviceClass]: ContactSearchEntry, rules: Rules): boolean {
  if (!rules.tellsDeviceClass) return isUnpublished(value);
  return deviceClass === 'nonpbx' || (deviceClass === 'pbx' && !published && isUnpublished(value));
}

/** The prefix of the person's node, and the number that it stands in. */
function prefixOf(value: string, person: Described, rules: Rules): [prefix?: string, number?: string] {
  // Until the full record is loaded, the lite one gives the same result, so that the row doesn't change.
  if (!person.phones) return value.length <= rules.extensionLength ? [person.pni, value] : [];
  let number = value;
  for (const phone of phonesOf(person)) {
    if (phone.number !== number) continue;
    if (!devicesOf(phone).includes('ehdu')) return [phone.wzPni, number];
    number = phone.ehduNum ?? '';
  }
  return [];
}

function rowsOfRecord(person: Described, rules: Rules): DetailRow[] {
  const { emails, presences } = person;
  const isShown = (phone: Phone) =>
    rules.tellsDeviceClass
      ? devicesOf(phone).length > 0 && !(isUnpublished(phone.number) && !phone.published)
      : !isUnpublished(phone.number);
  return [
    ...phonesOf(person)
      .filter(isShown)
      .map(({ name, number, wzPni }) => phoneRow(name, number, wzPni)),
    ...((Array.isArray(emails) ? emails : emails?.email) ?? []).map(({ name, address }) =>
      addressRow(EMAIL, name, address),
    ),
    ...(presences?.presence ?? []).map(({ name, login }) => addressRow(CHAT, name, login)),
  ];
}

const phonesOf = ({ phones }: Described): Phone[] => (Array.isArray(phones) ? phones : phones?.phone) ?? [];

const devicesOf = ({ deviceTypes }: Phone): unknown[] =>
  (Array.isArray(deviceTypes) ? deviceTypes : deviceTypes?.attribute) ?? [];

const boxes = {
  Organisation: ['companyName', 'position', 'department', 'location'],
  Address: ['companyAddressStreet', 'companyAddressZipCode', 'companyAddressCity', 'companyAddressCountry'],
  Fax: ['businessFax'],
  Info2: ['info', 'info2'],
};

/** What else a full record says, under the keys of the headings and without the empty ones. */
export function detailBoxes(person: Described): { heading: keyof typeof boxes; lines: string[] }[] {
  const listed = person.accountAdditionalInfoList?.accountAdditionalInfo ?? [];
  const values: Partial<Record<string, string>> = {
    ...(person.accountAdditionalInfo ??
      Object.fromEntries(listed.map((each) => [each.attributeName, each.attributeValue]))),
    companyName: person.companyName,
  };
  return (Object.keys(boxes) as (keyof typeof boxes)[])
    .map((heading) => ({ heading, lines: boxes[heading].flatMap((name) => values[name] || []) }))
    .filter(({ lines }) => lines.length > 0);
}
