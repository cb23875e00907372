import { memoize } from 'es-toolkit';
import { roof } from '../../core/roof.ts';
import { post } from '../../core/bus.ts';
import { Deferred } from '../../core/deferred.ts';
import { LOG } from '../../core/log.ts';
import { nullFunc, reportException } from '../../core/namespace.ts';
import { _getId } from '../../core/utils/enums.ts';
import { ServerCopy } from '../../server/server-copy.ts';
import { executePromiseList } from '../../core/utils/steps.ts';
import { makeTimeLoggingFunc } from '../../core/tracing/durations.ts';
import { askAgain } from '../../server/ask-again.ts';
import { entriesAtServer } from '../../server/lost-answers.ts';
import { listOrEmpty } from '../../server/omitted-lists.ts';
import type { Identified } from '../../server/services/define.ts';
import { SERVICES } from '../../server/services/index.ts';
import { DATASTORE } from '../datastore.ts';
import { keep } from '../keep.ts';
import { STORAGE } from '../storage.ts';
import { groupIn, groupsIn, membersIn } from './replies.ts';
import { GroupTable, type ContactGroup } from './table.ts';

export type { ContactGroup };

const newTable = () => new GroupTable((change) => post('groupsmodel', change));

let table = newTable();
let synced = Deferred.unheard();

const listAtServer = new ServerCopy<ContactGroup[]>();
/** The server's copy of the members, one for each group. */
const membersOf = memoize((_id: number) => new ServerCopy<string[]>());

/** The user's own groups of colleagues, and those that the administrator has made for them. */
export const GROUPS = {
  // The bus message that tells of changes, and its types.
  CHANGE_MESSAGE: 'groupsmodel' as const,
  LIST_CHANGED: 'list' as const,
  GROUP_CHANGED: 'group' as const,
  MEMBERS_CHANGED: 'members' as const,
  FAVS_CHANGED: 'favs',

  onStart: makeTimeLoggingFunc(onStart, 'GROUPS.onStart()'),
  startSync,
  /** Resolves once the server has named all members. Without a server it stays open. */
  loaded: (): Promise<void> => synced.promise,
  fetchContactGroups,
  fetchGroupMembers,

  /** Null until the server's list has come. */
  getContactGroups: (): ContactGroup[] | null => table.groupList(),
  getGroupListSync(): ContactGroup[] | null {
    LOG.d('groups', 'Retrieving group list from cache');
    return table.groupList();
  },
  getGroup: (group: Identified): ContactGroup | undefined => table.group(_getId(group)),
  getGroupMembers,
  getMemberListSync: (id: number): readonly string[] | undefined => table.groupMembers(id),
  isGroupNameTaken: (name: string): boolean =>
    table.groupList()?.some((group) => group.name === name) ?? false,

  addContactGroup(group: string | ContactGroup): Promise<ContactGroup> {
    const wanted = typeof group === 'string' ? { type: 'SUBSCRIBER', id: 0, name: group } : group;
    return takeGroup(entries.make(wanted, () => save(SERVICES.addContactGroup(wanted))));
  },
  editContactGroup: (group: ContactGroup): Promise<ContactGroup> =>
    takeGroup(entries.edit(group.id, save(SERVICES.editContactGroup(group)))),
  removeContactGroup,
  removeContactGroups,
  editGroupMembers,
  addGroupMember,
  removeGroupMember,
};

async function onStart(_clean?: boolean): Promise<void> {
  synced.reject(new Error('The groups start anew'));
  synced = Deferred.unheard();
  table = newTable();
  table.updateGroupList(await STORAGE.getGroups());
  await Promise.all(table.groupList()?.map(({ id }) => loadMembers(id)) ?? []);
}

async function loadMembers(id: number): Promise<void> {
  const members = await DATASTORE.getGroupMembers(id);
  // The server's answer may have been faster than the device's copy.
  if (!table.groupMembers(id)) table.updateGroupMembers(id, members);
}

async function startSync(throttle = false): Promise<void> {
  LOG.d('SYNC', 'groupsModel sync START');
  await fetchList();
  const steps = table.groupList()?.map(({ id }) => ({
    name: 'GROUPS.fetchGroupMembers',
    method: () => fetchGroupMembers(id),
  }));
  await executePromiseList(throttle, steps);
  synced.resolve();
  LOG.d('SYNC', 'groupsModel sync COMPLETED');
}

/** Fetches the groups and gives the list as it came, with the groups that aren't shown. */
async function fetchContactGroups(): Promise<ContactGroup[]> {
  const known = new Set(table.groupList()?.map(({ id }) => id));
  const groups = await fetchList();
  // Members that were announced before their group have been ignored.
  for (const { id } of table.groupList() ?? []) if (!known.has(id)) void fetchFirstMembers(id);
  return groups;
}

async function fetchList(): Promise<ContactGroup[]> {
  const ask = () => SERVICES.getGroupsList().then(groupsIn);
  const groups = await listAtServer.read(() => listOrEmpty(ask, table.groupList()));
  changeList(() => table.updateGroupList(groups));
  return groups;
}

/** Changes the list of groups, and removes the stored members of groups that are gone. */
function changeList(change: () => void): void {
  const before = table.groupList() ?? [];
  change();
  const groups = table.groupList();
  if (groups) void keep('Groups', groups);
  for (const { id } of before) if (!table.group(id)) DATASTORE.deleteGroupMembers(id).catch(reportException);
}

const entries = entriesAtServer<ContactGroup>(
  () => table.groupList(),
  fetchContactGroups,
  ({ name }) => name,
);

const save = async (change: Promise<unknown>): Promise<ContactGroup> =>
  groupIn(await listAtServer.change(change));

async function takeGroup(saved: Promise<ContactGroup>): Promise<ContactGroup> {
  const group = await saved;
  const isNew = !table.group(group.id);
  changeList(() => table.updateGroup(group));
  if (isNew) void fetchFirstMembers(group.id);
  return group;
}

async function removeContactGroup(group: Identified): Promise<void> {
  const id = _getId(group);
  await entries.remove(id, listAtServer.change(SERVICES.removeContactGroup(id)));
  changeList(() => table.removeGroup(id));
}

/** Removes groups with their shortcuts. Rejects, once all are answered, if one of them is still there. */
async function removeContactGroups(groups: readonly ContactGroup[]): Promise<void> {
  const outcomes = await Promise.allSettled(groups.map(removeContactGroup));
  const gone = groups.filter((_group, index) => outcomes[index]!.status === 'fulfilled');
  const shortcuts = gone.flatMap(({ id }) => roof.SHORTCUTS.checkForShortcut(id, roof.SHORTCUTS.GROUP) ?? []);
  if (shortcuts.length > 0) roof.SHORTCUTS.deleteShortcutsAndUpdateIndices(shortcuts).catch(reportException);
  const failure = outcomes.find((outcome) => outcome.status === 'rejected');
  if (failure) throw failure.reason;
}

/** The members' ids; undefined while they are not known. The device's copy is then read, and the bus tells of them. */
function getGroupMembers(group: Identified): readonly string[] | undefined {
  const id = _getId(group);
  const members = table.groupMembers(id);
  if (!members && table.group(id)) loadMembers(id).catch(reportException);
  return members;
}

async function fetchGroupMembers(id: number): Promise<void> {
  const ask = () => SERVICES.getGroupMembers(id).then((reply) => membersIn(reply, id));
  await takeMembers(id, await membersOf(id).read(() => listOrEmpty(ask, table.groupMembers(id))));
  LOG.d('comms', `Server response received for 'get Group members' request for group Id ${id}`);
}

async function fetchFirstMembers(id: number): Promise<void> {
  await fetchGroupMembers(id).catch((error) =>
    askAgain(() => fetchFirstMembers(id), error, { key: `members of group ${id}` }),
  );
}

async function editGroupMembers(
  group: Identified,
  added: readonly string[],
  removed: readonly string[] = [],
): Promise<void> {
  const id = _getId(group);
  const reply = await membersOf(id).change(SERVICES.editGroupMembers(id, added, removed));
  await takeMembers(id, membersIn(reply, id));
  LOG.d('comms', `Server response received for 'Edit Group members' request for group Id ${id}`);
}

async function takeMembers(id: number, members: readonly string[]): Promise<void> {
  if (!table.group(id)) return;
  table.updateGroupMembers(id, members);
  // The server has the members, whether or not the device has room for them.
  await DATASTORE.populateGroupMembers(id, members).catch(nullFunc);
}

/** Adds the member here at once, then at the server. If that fails, it is for the caller to fetch the members again. */
async function addGroupMember(group: Identified, contactId: string): Promise<void> {
  const id = _getId(group);
  table.addGroupMember(id, contactId);
  await membersOf(id).change(SERVICES.addGroupMember(id, contactId));
  LOG.d(
    'comms',
    `Server response received for 'Add Group member' request for group Id ${id} and contact id ${contactId}`,
  );
}

/** Removes a member in the same way as `addGroupMember` adds one. */
async function removeGroupMember(group: Identified, contactId: string): Promise<void> {
  const id = _getId(group);
  table.removeGroupMember(id, contactId);
  await membersOf(id).change(SERVICES.removeGroupMember(id, contactId));
}
