import { LOG } from '../../core/log.ts';
import { withShortName } from '../../core/text/long-text.ts';
import { asText, withFlags, withNumbers } from '../../core/utils/records.ts';
import { checkHasResult, checkHasResultList, UnexpectedResponseError } from '../../server/errors.ts';
import type { ContactGroup } from './table.ts';

/** Gives the group, or nothing for a record without an id. */
function readGroup(wire: ContactGroup): ContactGroup[] {
  const group = withNumbers(withFlags(withShortName(wire), 'isEditable'), 'id');
  return Number.isInteger(group.id) ? [group] : [];
}

export function groupsIn(reply: unknown): ContactGroup[] {
  return checkHasResultList<ContactGroup>(reply, 'corpContactGroup').flatMap(readGroup);
}

export function groupIn(reply: unknown): ContactGroup {
  return readGroup(checkHasResult<ContactGroup>(reply))[0] ?? UnexpectedResponseError.Throw(reply);
}

/** The ids of the group's members, each once. */
export function membersIn(reply: unknown, groupId: number): string[] {
  const ids = new Set<string>();
  for (const member of checkHasResultList<{ id?: unknown }>(reply, 'corpContactGroupMember')) {
    const id = asText(member.id);
    if (id && !ids.has(id)) ids.add(id);
    else LOG.d('groups', `Removing duplicate member: ${id} from group: ${groupId}`);
  }
  return [...ids];
}
