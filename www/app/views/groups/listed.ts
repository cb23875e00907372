import { memoize } from 'es-toolkit';
import { compareNames } from '../../items/list/name-order.ts';
import { CONTACTS } from '../../store/contacts/index.ts';
import { ContactQuery } from '../../store/contacts/query.ts';
import { GROUPS, type ContactGroup } from '../../store/groups/index.ts';

export type ListedGroup = ContactGroup & { groupMemberList: readonly string[] | undefined };

/** The groups by name; with a text, those that have a member whom it finds. */
export function listedGroups(text: string): ListedGroup[] {
  const query = new ContactQuery(text);
  // Remembers who is found, as people are in many groups.
  const isFound = memoize((id: string) => query.matches(CONTACTS.getContactById(id), true));
  return (GROUPS.getContactGroups() ?? [])
    .map((group) => ({ ...group, groupMemberList: GROUPS.getGroupMembers(group) }))
    .filter(({ groupMemberList }) => !text || groupMemberList?.some((id) => isFound(id)))
    .sort((a, b) => compareNames(a.name ?? '', b.name ?? ''));
}
