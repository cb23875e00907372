import { Locale } from '../../core/locale.ts';
import type { ShortcutEntry } from '../../shortcuts/entry.ts';
import { SHORTCUTS } from '../../shortcuts/index.ts';
import { autoDismissToast } from '../../widgets/notices/notices.ts';

/** Takes a tile off the home page, and tells the user when it stays. */
export async function removeShortcut(shortcut: ShortcutEntry | null): Promise<void> {
  if (!shortcut) return;
  const areGone = await SHORTCUTS.deleteShortcutsAndUpdateIndices([shortcut]);
  if (!areGone) autoDismissToast(Locale.S.ShortcutNotRemoved);
}
