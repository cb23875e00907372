import { LOG } from '../../core/log.ts';
import { withShortName } from '../../core/text/long-text.ts';
import { checkHasResult, checkHasResultMember, UnexpectedResponseError } from '../../server/errors.ts';
import type { ContactGroup } from './table.ts';

const isGroup = (value: unknown): value is ContactGroup =>
  Number.isInteger((value as ContactGroup | null)?.id);

function listIn<Item>(reply: unknown, member: string): Item[] {
  const list = checkHasResultMember(reply, member);
  return Array.isArray(list) ? list : UnexpectedResponseError.Throw(reply);
}

export function groupsIn(reply: unknown): ContactGroup[] {
  return listIn(reply, 'corpContactGroup').filter(isGroup).map(withShortName);
}

export function groupIn(reply: unknown): ContactGroup {
  const group = checkHasResult(reply);
  return isGroup(group) ? withShortName(group) : UnexpectedResponseError.Throw(reply);
}

/** The ids of the group's members, each once. */
export function membersIn(reply: unknown, groupId: number): string[] {
  const ids = new Set<string>();
  for (const member of listIn<{ id?: unknown } | null>(reply, 'corpContactGroupMember')) {
    const id = member?.id;
    if (id && typeof id === 'string' && !ids.has(id)) ids.add(id);
    else LOG.d('groups', `Removing duplicate member: ${id} from group: ${groupId}`);
  }
  return [...ids];
}
