import { Messenger } from '../../core/bus.ts';
import { Deferred } from '../../core/deferred.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { nullFunc } from '../../core/namespace.ts';
import { tellNotSaved, UpdateShortcutDialog } from '../../items/shortcut/update-dialog.ts';
import { DAVAVA } from '../../meet/channels/index.ts';
import { Ferrun } from '../../cloud/index.ts';
import { isBasicUser } from '../../server/user/rights.ts';
import type { Binder, Stream } from '../../shortcuts/add.ts';
import { SHORTCUTS } from '../../shortcuts/index.ts';
import { CustomContextMenuOptions } from '../../widgets/menus/context-menu-options.ts';
import type { ContextAction } from '../../widgets/menus/context-menu.ts';
import type { IconName } from '../../widgets/icon.ts';
import { showToast } from '../../widgets/notices/toasts.ts';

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

/** Opens a page on which something is chosen. `add` tells whether some of it was there already. */
function pick<Chosen>(
  view: string,
  init: object,
  add: (chosen: Chosen) => unknown,
  duplicate?: string,
): void {
  const defer = new Deferred<Chosen>();
  const take = async (chosen: Chosen) => {
    if ((await add(chosen)) && duplicate) showToast(duplicate, Locale.S.DuplicateShortcut);
  };
  defer.promise.then(take, nullFunc).catch(tellNotSaved);
  const msg = { defer, current: [], chatSelect: false, shortcutSelect: true, ...init };
  Messenger.sendBroadcastMessage({ name: 'showSubPage', view, msg });
}

function addContacts(position?: number): void {
  const { AddContacts: title, AddDuplicateContactToShortcuts } = Locale.S;
  const add = (people: { id: string }[]) => SHORTCUTS.addContactShortcuts(people, true, position);
  pick('selectContacts', { title, allowPersonal: true }, add, AddDuplicateContactToShortcuts);
}

function addGroups(position?: number): void {
  const add = (groups: object[]) => SHORTCUTS.addGroupShortcuts(groups, position);
  pick('selectGroups', { title: Locale.S.AddGroup }, add, Locale.S.DuplicateGroupShortcut);
}

function addNewGroup(position?: number): void {
  pick('createGroup', { title: Locale.S.NewGroup }, (group: object) =>
    SHORTCUTS.addGroupShortcuts([group], position),
  );
}

function addChannels(position?: number): void {
  const { DavavaAddChannelShortcut: title, AddDuplicateStreamToShortcuts } = Locale.S;
  const add = (binders: Binder[]) => SHORTCUTS.addChannelShortcuts(binders, true, position);
  pick('selectDavavaChannels', { title }, add, AddDuplicateStreamToShortcuts);
}

function addStreams(position?: number): void {
  const { DavavaAddChannelShortcut: title, AddDuplicateStreamToShortcuts } = Locale.S;
  const add = (streams: Stream[]) => SHORTCUTS.addWZStreamShortcuts(streams, true, position);
  pick('selectDavavaChannels', { title, ferrunStream: true }, add, AddDuplicateStreamToShortcuts);
}
