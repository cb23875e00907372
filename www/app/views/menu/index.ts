import { hideMenu, toggleMenu } from '../../core/view/layout.ts';
import { on, send } from '../../core/bus.ts';
import { createDiv } from '../../core/dom/elements.ts';
import { METRICS } from '../../core/view/metrics.ts';
import type { View } from '../../core/view/view.ts';
import { BottomMenu } from './bottom-menu.ts';
import { LeftMenu } from './left-menu.ts';
import type { Menu, MenuMessages } from './menu.ts';
import {
  anyMenuShowing,
  getMenuVisiblity,
  onKeyboardShowing,
  setMenuElement,
  setMenuVisiblity,
} from '../../core/view/menu-visibility.ts';

let menu: Menu | undefined;

/** The way to the app's pages: at the side on desktops, at the bottom on phones. */
export const MAINMENU = {
  /** Makes the menu. Guests get none, as they are here for one thing. */
  makeMenu(owner: View, container: HTMLElement, isGuest = false, next: Element | null = null): void {
    if (isGuest) {
      if (METRICS.STATIC_LAYOUT) hideMenu(true);
      return;
    }
    const kind = METRICS.STATIC_LAYOUT ? 'menu-left' : 'menu-background-b';
    const element = createDiv(null, `menu-background ${kind} unselectabletext`);
    container.insertBefore(element, next);
    menu = METRICS.STATIC_LAYOUT
      ? new LeftMenu(element, owner.signal)
      : new BottomMenu(element, 'bottom-menu');
    setMenuElement(element);
    for (const name of ['keyboardWillShow', 'keyboardDidHide'] as const)
      on(name, () => onKeyboardShowing(), owner.signal);
  },

  sendMessageToLeftMenu<Name extends keyof MenuMessages>(name: Name, data: MenuMessages[Name]): void {
    (menu?.[name] as ((data: MenuMessages[Name]) => void) | undefined)?.call(menu, data);
  },

  /** Whether a menu shows. A desktop's always does. */
  anyMenuShowing,

  showLeftMenu(): void {
    send('menuOpening');
    setMenuVisiblity(true);
    hideMenu(false);
    toggleMenu(true);
    menu?.list.focus();
  },

  setMenuVisiblity,
  getMenuVisiblity,
  onKeyboardShowing,
};
