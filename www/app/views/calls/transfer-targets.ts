import type { Person } from '../../items/records.ts';
import { USER } from '../../server/user/index.ts';
import { SHORTCUTS } from '../../shortcuts/index.ts';
import { CONTACTS } from '../../store/contacts/index.ts';

/** Of each kind of contacts. */
const MOST = 20;

/** Who matches the text; without one, the people whom the user keeps shortcuts to. */
export async function findTargets(text: string): Promise<Person[]> {
  if (!text) {
    const ids = SHORTCUTS.getShortcutsList().flatMap(({ value }) => value?.contactId ?? []);
    return CONTACTS.sort(ids.flatMap((id) => CONTACTS.getContactById(String(id)) ?? []));
  }
  // While other companies are still being searched, there is a number in place of the list.
  const external = CONTACTS.getExternalContacts(text, MOST, true);
  return [
    ...CONTACTS.getContacts(text, 0, MOST, true),
    ...(await CONTACTS.getDeviceContacts(text, 0, MOST)),
    ...(Array.isArray(external) ? (external as Person[]) : []),
  ];
}

export function isOwnNumber(number: string): boolean {
  return Boolean(USER.destinations?.some((own) => own.number === number || own.prgDN === number));
}
