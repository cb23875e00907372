/*
 * Makes contacts findable: it breaks their records into lower-case entries and joins these into
 * one search string. A colleague's full record fills a lite record, while a hit of the directory
 * search fills an external contact by way of a mapping from field to key. Both ways gather their
 * values in an `Entries` object and call its `finish` last, since the string is joined at that
 * moment. The order in which fields are added is the order of the list and of the string, so names
 * come first.
 */
import { Locale } from '../../core/locale.ts';
import { asList, asText } from '../../core/utils/records.ts';
import { USER } from '../../server/user/index.ts';
import type { ContactFull, ContactLite, ContactSearchEntry, ExternalContact, SearchKind } from './types.ts';
import { prefixPhones } from '../numbers/peer-prefixes.ts';
import { removeFormattingFromPhoneNumbers, withoutFormatting } from '../../core/text/phone-text.ts';
import { shortText } from '../../core/text/long-text.ts';

/** Attributes that a hit of the directory search may have. */
const extKeysAdditionalInfo = [
  'department',
  'title',
  'position',
  'location',
  'companyAddressCountry',
  'companyAddressZipCode',
  'companyAddressCity',
  'companyAddressStreet',
  'businessFax',
  'info',
  'info2',
] as const;

/** The attributes by which colleagues are found. */
const attributeKinds = new Set<string>(extKeysAdditionalInfo.filter((kind) => kind !== 'businessFax'));

type ExternalField =
  | 'firstName'
  | 'lastName'
  | 'companyName'
  | 'group'
  | 'primaryEmail'
  | 'Softphone'
  | 'Deskphone'
  | 'EHDU'
  | 'phone'
  | 'Info'
  | 'Info2'
  | 'pictureUrl'
  | 'channelsServiceEnabled'
  | (typeof extKeysAdditionalInfo)[number];

/** The keys under which the hits of a directory search hold each field. */
export type ExternalMapping = Partial<Record<ExternalField, string>>;

/** Whether the call server says which numbers are its own devices', and which of those are private. */
export function tellsDeviceClass(): boolean {
  return USER.account.pbxType === 'KOLBREK_Q8820';
}

interface Details {
  label?: unknown;
  preferred?: unknown;
  published?: unknown;
  deviceClass?: 'pbx' | 'nonpbx' | undefined;
}

class Entries {
  readonly list: ContactSearchEntry[] = [];
  /**
   * Read once for each list, so that all its entries follow the same rule of length.
   */
  private readonly isFull = tellsDeviceClass();

  add(field: unknown, kind: SearchKind, details: Details = {}): void {
    const text = asText(field).toLowerCase();
    const value = kind === 'phone' ? removeFormattingFromPhoneNumbers(text) : text;
    // What is empty by now gets no entry, so callers may pass fields that are blank.
    if (value) this.list.push(this.entry(value, kind, details));
  }

  private entry(value: string, kind: SearchKind, details: Details): ContactSearchEntry {
    const [label, preferred] = [asText(details.label), Boolean(details.preferred)];
    if (this.isFull) {
      return [value, true, kind, label, preferred, Boolean(details.published), details.deviceClass];
    }
    // The label keeps its place even when it is empty, so that `preferred` stays the fifth
    // element: [value, true, 'email', '', true].
    if (preferred) return [value, true, kind, label, true];
    return label ? [value, true, kind, label] : [value, true, kind];
  }

  /** The fields with which every lite record ends. */
  finish() {
    // `_searchList` is the collecting array itself, not a copy: a later `add` would lengthen it
    // but not reach `_searchString`.
    return {
      highlightSection: {},
      _searchString: this.list.map(([value]) => value).join(' '),
      _searchList: this.list,
    };
  }
}

/** Gives a colleague's lite record their names and all that they are found by. */
export function addSearchEntries(source: ContactFull, target: ContactLite, prefix = ''): void {
  // The source is changed along with the target: its title is shortened, and its phones are handed
  // to `prefixPhones` when there is a prefix.
  const entries = new Entries();
  const unpublishedNumbers: string[] = [];
  target.firstName = asText(source.firstName);
  target.lastName = asText(source.lastName);
  entries.add(source.firstName, 'firstName');
  entries.add(source.lastName, 'lastName');
  entries.add(source.companyName, 'companyName');
  for (const { address, name, preferred } of source.emails?.email ?? []) {
    entries.add(address, 'email', { label: name, preferred });
  }

  const phones = source.phones?.phone ?? [];
  if (prefix) prefixPhones(source, prefix);
  // Without a prefix from the caller, the first phone that already carries one tells it, so a
  // record made ready again gets its `pni` back.
  const pni = prefix || phones.find(({ wzPni }) => wzPni)?.wzPni;
  if (pni) target.pni = pni;
  const isFull = tellsDeviceClass();
  for (const { number, name, published, deviceTypes } of phones) {
    const devices = isFull ? deviceTypes?.attribute : undefined;
    // With device classes, a number is private if it has devices and `published` is false or
    // missing; elsewhere only an explicit `false` counts. A phone with `deviceTypes.attribute` of
    // ['x'] and no `published` is private in the first case and open in the second.
    const isPrivate = isFull ? !published && Boolean(devices?.length) : published === false;
    if (isPrivate && number) unpublishedNumbers.push(withoutFormatting(number));
    // ['x'] gives 'pbx', while [''] and an empty array give 'nonpbx'; without `devices` the class
    // stays undefined.
    const deviceClass = devices && (devices[0] ? 'pbx' : 'nonpbx');
    entries.add(number, 'phone', { label: name, published: devices && published, deviceClass });
  }

  for (const { login, name } of source.presences?.presence ?? []) {
    entries.add(login, 'presence', { label: name });
  }
  for (const attribute of source.accountAdditionalInfoList?.accountAdditionalInfo ?? []) {
    const { attributeName = '', attributeValue } = attribute;
    if (!attributeValue || !attributeKinds.has(attributeName)) continue;
    entries.add(attributeValue, attributeName as SearchKind);
    if (attributeName === 'title') source.title = target.title = shortText(asText(attributeValue));
  }
  // The list is set even when empty: `isCurrent` takes a colleague's lite record without one as
  // outdated.
  Object.assign(target, { unpublishedNumbers }, entries.finish());
}

/** Makes a contact of a hit of the server's directory search, whose fields stand where the mapping says. */
export function addExternalEntries(source: object, target: ExternalContact, mapping: ExternalMapping): void {
  const entries = new Entries();
  // A directory may have several values of one kind, as two numbers.
  const values = (field: ExternalField): string[] => {
    // Only the hit's own keys count, so a mapped name such as 'constructor' finds nothing
    // inherited. A field that is not mapped gives an empty list.
    const key = mapping[field];
    const held = key && Object.hasOwn(source, key) ? (source as Record<string, unknown>)[key] : [];
    return asList(held).map((each) => shortText(asText(each)));
  };
  const value = (field: ExternalField): string => values(field).find(Boolean) ?? '';

  target.firstName = value('firstName');
  target.lastName = value('lastName');
  entries.add(target.firstName, 'firstName');
  entries.add(target.lastName, 'lastName');
  if (mapping.companyName) {
    target.companyName = value('companyName');
    entries.add(target.companyName, 'companyName');
  }
  if (mapping.group) target.group = value('group');
  const address = value('primaryEmail');
  entries.add(address, 'email');
  target.emails = address ? [{ address, preferred: true }] : [];

  const { WorkField, MobileField } = Locale.S;
  const labels = { Softphone: WorkField, Deskphone: WorkField, EHDU: MobileField, phone: MobileField };
  target.phones = [];
  for (const [field, name] of Object.entries(labels)) {
    for (const number of values(field as ExternalField).filter(Boolean)) {
      entries.add(number, 'phone', { label: name });
      target.phones.push({ number, name });
    }
  }

  target.accountAdditionalInfo = {};
  for (const kind of extKeysAdditionalInfo) {
    const text = value(kind);
    if (!text) continue;
    target.accountAdditionalInfo[kind] = text;
    if (kind === 'title') target.title = text;
    else entries.add(text, kind);
  }
  // Read after the loop, so that text under 'Info' replaces what 'info' gave, while an empty one
  // leaves it.
  const [info, info2] = [value('Info'), value('Info2')];
  if (info) target.accountAdditionalInfo.info = info;
  if (info2) target.accountAdditionalInfo.info2 = info2;
  Object.assign(target, entries.finish());
}
