import { send } from '../../core/bus.ts';
import { Deferred } from '../../core/deferred.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { format } from '../../core/namespace.ts';
import { validateEmail } from '../../core/text/addresses.ts';
import { isOutOfReach } from '../../server/http/probe.ts';
import { unlessDone } from '../../server/lost-answers.ts';
import { SHORTCUTS } from '../../shortcuts/index.ts';
import { isColleague } from '../../store/contacts/colleague.ts';
import { GROUPS, type ContactGroup } from '../../store/groups/index.ts';
import { autoDismissToast } from '../../widgets/notices/notices.ts';
import { showToast } from '../../widgets/dialogs/ok-dialogs.ts';
import type { Person, SelectInfo } from '../records.ts';
import { tellNotSaved } from '../shortcut/update-dialog.ts';

// What the user does with a group, from wherever it is shown.

export function showGroup(group: ContactGroup, options: SelectInfo = {}): void {
  const { flushSubPageStack } = options;
  send('showSubPage', { view: 'groupedit', msg: { group }, options, flushSubPageStack });
}

export function tellFailure(): void {
  showToast(Locale.S.UnexpectedError, Locale.S.DravixError);
}

/** Options with which the picker also takes a typed e-mail address. */
export const typedAddresses = { allowRawValues: true, validateRawValues: validateEmail };

/** Lets the user pick people. Gives nobody when the user leaves the picker. */
export function pickPeople(wishes: {
  title: string;
  [wish: string]: unknown;
}): Promise<Person[] | undefined> {
  const defer = new Deferred<Person[]>();
  send('showSubPage', {
    view: 'selectContacts',
    msg: { defer, chatSelect: false, shortcutSelect: false, ...wishes },
    options: { maintainOriginHighlighting: true },
  });
  return defer.promise.catch(() => undefined);
}

/** Adds these people. If the server refuses them because not all are colleagues, retries with the colleagues only. */
export function addMembers(group: ContactGroup, people: readonly Person[]): Promise<void> {
  const idsOf = (some: readonly Person[]) => some.map(({ id }) => id);
  const add = (some: readonly Person[]) => GROUPS.editGroupMembers(group, idsOf(some), []);
  const colleagues = people.filter((person) => isColleague(person) && !('rawValue' in person));
  const wanted = colleagues.length > 0 ? colleagues : people;
  const addition = add(people).catch((error) => {
    if (isOutOfReach(error) || wanted.length === people.length) throw error;
    return add(wanted);
  });
  return changeMembers(group, idsOf(wanted), true, [addition]);
}

export function removeMembers(group: ContactGroup, ids: readonly string[]): Promise<void> {
  const removals = ids.map((id) => GROUPS.removeGroupMember(group, id));
  return changeMembers(group, ids, false, removals);
}

/** Changes the members. After a failure they are fetched, as only the server knows who is in the group. */
async function changeMembers(
  { id }: ContactGroup,
  people: readonly string[],
  areWanted: boolean,
  requests: Promise<void>[],
): Promise<void> {
  const change = Promise.allSettled(requests).then(() => Promise.all(requests));
  const isDone = async () => {
    await GROUPS.fetchGroupMembers(id);
    return people.every((each) => GROUPS.getMemberListSync(id)?.includes(each) === areWanted);
  };
  await unlessDone(change, isDone).catch(tellFailure);
}

/** Removes the groups. Tells the user of a failure, and rejects. */
export async function removeGroups(groups: readonly ContactGroup[]): Promise<void> {
  try {
    await GROUPS.removeContactGroups(groups);
  } catch (error) {
    tellFailure();
    throw error;
  }
}

export function shortcutOf({ id }: ContactGroup) {
  return SHORTCUTS.checkForShortcut(id, SHORTCUTS.GROUP);
}

export async function addToHome(group: ContactGroup): Promise<void> {
  const { GroupAlreadyExistsOnHomeScreen, GroupAddedToHomeScreen } = Locale.S;
  const skipped = await SHORTCUTS.addGroupShortcuts([group]).catch(tellNotSaved);
  if (skipped === undefined) return;
  autoDismissToast(format(skipped ? GroupAlreadyExistsOnHomeScreen : GroupAddedToHomeScreen, group.name));
}

export async function removeFromHome(group: ContactGroup): Promise<void> {
  const shortcut = shortcutOf(group);
  if (!shortcut) return;
  const { GroupRemovedFromHomeScreen, FailedToRemoveGroupShortcut } = Locale.S;
  const isStillThere = !(await SHORTCUTS.deleteShortcutsAndUpdateIndices([shortcut]));
  if (isStillThere) LOG.i('GroupContent', `Failed to delete group shortcut for ${group.name}`);
  autoDismissToast(
    format(isStillThere ? FailedToRemoveGroupShortcut : GroupRemovedFromHomeScreen, group.name),
  );
}
