import type { Page } from '../../application/screens.ts';
import { send } from '../../core/bus.ts';
import { Deferred } from '../../core/deferred.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { nullFunc } from '../../core/namespace.ts';
import { tellNotSaved, UpdateShortcutDialog } from '../../items/shortcut/update-dialog.ts';
import { DAVAVA } from '../../meet/channels/index.ts';
import { Ferrun } from '../../cloud/index.ts';
import { isBasicUser } from '../../server/user/rights.ts';
import type { Binder, Stream } from '../../shortcuts/add.ts';
import type { ContactGroup } from '../../store/groups/index.ts';
import type { Person } from '../../items/records.ts';
import type { RawValue } from '../pickers/who.ts';
import { SHORTCUTS } from '../../shortcuts/index.ts';
import { CustomContextMenuOptions } from '../../widgets/menus/context-menu-options.ts';
import type { ContextAction } from '../../widgets/menus/context-menu.ts';
import type { IconName } from '../../widgets/icon.ts';
import { showToast } from '../../widgets/dialogs/ok-dialogs.ts';

export type MenuEntry = ContextAction & { label: string };

/** The ways to a new shortcut: at a place, or at the end. */
export function addEntries(position?: number): MenuEntry[] {
  const { AddURL, AddSpeedDial, AddContact, NewGroup, AddGroup, AddStream } = Locale.S;
  const { shortcuts, newGroup } = CustomContextMenuOptions;
  const disabled = kivo.app.launchedWithoutServer;
  const entry = (optionType: string, label: string, icon: IconName, add: (position?: number) => void) => {
    return { optionType, label, icon, disabled, fn: () => add(position) };
  };
  const entries = [
    entry(shortcuts.url, AddURL, 'link', () => askFor(SHORTCUTS.URL, position)),
    entry(shortcuts.speedDial, AddSpeedDial, 'keypad', () => askFor(SHORTCUTS.SPEED_DIAL, position)),
    entry(shortcuts.contact, AddContact, 'person-add', addContacts),
    entry(newGroup, NewGroup, 'group-add', addNewGroup),
    entry(shortcuts.group, AddGroup, 'group', addGroups),
  ];
  if (isBasicUser()) return entries;
  if (Ferrun.getIsEnabled()) entries.push(entry(shortcuts.wzstream, AddStream, 'channels', addStreams));
  else if (DAVAVA.isAccessible() && DAVAVA.getHasRealChannel()) {
    entries.push(entry(shortcuts.stream, AddStream, 'channels', addChannels));
  }
  return entries;
}

function askFor(kind: number, position?: number): void {
  new UpdateShortcutDialog(null, kind).position = position;
}

/** Leaves out of the pickers what is on the home page already. */
const shortcutSelect = true;

/** Opens a page on which something is chosen. `add` tells whether some of it was there already. */
function pick<Chosen>(
  pageFor: (defer: Deferred<Chosen>) => Page,
  add: (chosen: Chosen) => unknown,
  duplicate?: string,
): void {
  const defer = new Deferred<Chosen>();
  const take = async (chosen: Chosen) => {
    if ((await add(chosen)) && duplicate) showToast(duplicate, Locale.S.DuplicateShortcut);
  };
  defer.promise.then(take, nullFunc).catch(tellNotSaved);
  send('showSubPage', pageFor(defer));
}

function addContacts(position?: number): void {
  const { AddContacts: title, AddDuplicateContactToShortcuts } = Locale.S;
  const add = (people: (Person | RawValue)[]) => SHORTCUTS.addContactShortcuts(people, true, position);
  const rules = { title, shortcutSelect, allowPersonal: true };
  pick(
    (defer) => ({ view: 'selectContacts', msg: { defer, ...rules } }),
    add,
    AddDuplicateContactToShortcuts,
  );
}

function addGroups(position?: number): void {
  const add = (groups: object[]) => SHORTCUTS.addGroupShortcuts(groups, position);
  const { AddGroup: title, DuplicateGroupShortcut } = Locale.S;
  pick(
    (defer) => ({ view: 'selectGroups', msg: { defer, title, shortcutSelect } }),
    add,
    DuplicateGroupShortcut,
  );
}

function addNewGroup(position?: number): void {
  const add = (group: ContactGroup) => SHORTCUTS.addGroupShortcuts([group], position);
  pick((defer) => ({ view: 'createGroup', msg: { defer } }), add);
}

function addChannels(position?: number): void {
  const { DavavaAddChannelShortcut: title, AddDuplicateStreamToShortcuts } = Locale.S;
  const add = (binders: Binder[]) => SHORTCUTS.addChannelShortcuts(binders, true, position);
  const msg = { title, shortcutSelect };
  pick(
    (defer) => ({ view: 'selectDavavaChannels', msg: { defer, ...msg } }),
    add,
    AddDuplicateStreamToShortcuts,
  );
}

function addStreams(position?: number): void {
  const { DavavaAddChannelShortcut: title, AddDuplicateStreamToShortcuts } = Locale.S;
  const add = (streams: Stream[]) => SHORTCUTS.addWZStreamShortcuts(streams, true, position);
  const msg = { title, shortcutSelect, ferrunStream: true };
  pick(
    (defer) => ({ view: 'selectDavavaChannels', msg: { defer, ...msg } }),
    add,
    AddDuplicateStreamToShortcuts,
  );
}
