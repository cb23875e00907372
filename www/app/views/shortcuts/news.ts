import type { Message } from '../../core/bus.ts';
import { DAVAVA } from '../../meet/channels/index.ts';
import { Ferrun } from '../../cloud/index.ts';
import type { ShortcutEntry } from '../../shortcuts/entry.ts';
import { SHORTCUTS } from '../../shortcuts/index.ts';
import { CONTACTS } from '../../store/contacts/index.ts';
import { targetOf } from './tile.ts';
import { GROUPS } from '../../store/groups/index.ts';

/** Whether a model's message may change what the tiles show. */
export function concernsTiles(message: Message): boolean {
  switch (message.name) {
    case CONTACTS.CHANGE_MESSAGE:
      return (
        message.type !== CONTACTS.CONTACT_CHANGED ||
        Boolean(SHORTCUTS.checkForShortcut(message.data.id, SHORTCUTS.CONTACT))
      );
    case SHORTCUTS.CHANGE_MESSAGE:
    case GROUPS.CHANGE_MESSAGE:
    case CONTACTS.PERSONAL_CHANGE_MESSAGE:
    case DAVAVA.CHANGE_MESSAGE:
    case Ferrun.CHANGE_MESSAGE:
    case 'reloadFerrunStreams':
      return true;
    default:
      return false;
  }
}

/** Renames shortcuts to channels and streams as those are called now, where the settings file has the shortcuts. */
export function refreshNames(): void {
  if (SHORTCUTS.usesKeystore()) return;
  refresh(SHORTCUTS.DAVAVA_CHANNEL, SHORTCUTS.updateChannelShortcuts);
  refresh(SHORTCUTS.FERRUN_STREAM, SHORTCUTS.updateWZStreamShortcuts);
}

function refresh<Target>(
  kind: number,
  update: (list: readonly ShortcutEntry[], targets: Target[], places: number[]) => void,
): void {
  const list = SHORTCUTS.getShortcutsList();
  const places = [...list.keys()].filter(
    (place) => list[place]!.value.type === kind && targetOf(list[place]!),
  );
  const targets = places.map((place) => targetOf(list[place]!) as Target);
  update(list, targets, places);
}
