import { Locale } from '../../core/locale.ts';
import { lookOf, type DrawerEntry } from './entries.ts';
import { Menu } from './menu.ts';

/** Lies at the bottom of a phone's screen: icons, each above one word. */
export class BottomMenu extends Menu {
  protected override labelOf(entry: DrawerEntry): string {
    const label = lookOf(entry)?.label;
    return label ? Locale.S[label] : '';
  }
}
