import { USER } from '../../server/user/index.ts';
import type { ContactFull, ContactLite, ContactSearchEntry } from '../contacts/types.ts';

/** What is dialled before the extensions of each other node of a clustered call server. */
let prefixes = new Map<string, string>();

export function setPeerPrefixes(byNode: Readonly<Record<string, string>>): void {
  prefixes = new Map(Object.entries(byNode));
}

/** The prefix of the node on which a contact lives; empty for the user's own node. */
export function getPNI(contact: { id: string } | string): string {
  const id = typeof contact === 'string' ? contact : contact.id;
  const end = id.indexOf('#');
  return end < 0 ? '' : (prefixes.get(id.slice(1, end)) ?? '');
}

/** The prefix goes before short numbers only, and only as long as the result is still an extension. */
function prefixed(number: string, prefix: string): string {
  const fits = number && !number.startsWith('+') && prefix.length + number.length <= longestExtension();
  return fits ? prefix + number : number;
}

/** Numbers that are longer than an extension only happen to begin with the prefix. */
function unprefixed(number: string, prefix: string): string {
  const has = number.length <= longestExtension() && number.startsWith(prefix);
  return has ? number.slice(prefix.length) : number;
}

function longestExtension(): number {
  return Number(USER.account.extensionLength) || 0;
}

/** Brings the prefix into the record's own numbers. Each remembers the one it has, so that none gets it twice. */
export function prefixPhones(contact: ContactFull, prefix: string): void {
  for (const phone of contact.phones?.phone ?? []) {
    const { number, wzPni = '' } = phone;
    if (!number || wzPni === prefix) continue;
    const plain = wzPni ? unprefixed(number, wzPni) : number;
    phone.number = prefixed(plain, prefix);
    if (phone.number === plain) delete phone.wzPni;
    else phone.wzPni = prefix;
  }
}

/** Brings a lite record up to date with its node's prefix. Answers whether it changed. */
export function updatePNI(contact: ContactLite): boolean {
  const [before = '', now] = [contact.pni, getPNI(contact)];
  // Without the account nobody knows which numbers are extensions.
  if (before === now || !longestExtension()) return false;
  const change = (number: string): string => {
    if (!before) return prefixed(number, now);
    const plain = unprefixed(number, before);
    return plain === number ? number : now + plain;
  };
  contact._searchList = contact._searchList.map((entry): ContactSearchEntry => {
    const [value, midWord, kind, ...rest] = entry;
    return kind === 'phone' ? [change(value), midWord, kind, ...rest] : entry;
  });
  contact._searchString = contact._searchList.map(([value]) => value).join(' ');
  contact.unpublishedNumbers = contact.unpublishedNumbers?.map(change);
  if (now) contact.pni = now;
  else delete contact.pni;
  return true;
}
