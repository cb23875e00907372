import { send } from '../bus.ts';
import { setClass } from '../dom/elements.ts';
import { kivo } from '../kivo.ts';
import { LOG } from '../log.ts';
import { METRICS } from './metrics.ts';
import { ViewUtils } from './view-utils.ts';

/** The menu's element, once it exists: at the side of a desktop's window, at the bottom of a phone's. */
let menu: HTMLElement | undefined;
/** Whether the menu may be shown. Screens that take the whole window hide it. */
let isVisible = true;
/** Whether the call screens have last reported a call. */
let isInCall: boolean | undefined;

export function setMenuElement(element: HTMLElement): void {
  menu = element;
}

export function setMenuVisiblity(visible: boolean): void {
  isVisible = visible;
  LOG.d('menu', `menuVisible is now  ${visible}`);
  onKeyboardShowing();
}

export function getMenuVisiblity(): boolean {
  return isVisible;
}

/**
 * Shows or hides the menu, depending on whether there is room. The keyboard's state is read here; the first
 * argument is ignored.
 */
export function onKeyboardShowing(_keyboard?: boolean, inCall?: boolean): void {
  const isCovered = !METRICS.STATIC_LAYOUT && (kivo.app.pages.subPageCount?.() ?? 0) > 0;
  LOG.d('menu', `hideBottomMenu: ${isCovered}, isInCall: ${inCall}`);
  isInCall = inCall ?? isInCall;
  send('adjustElementsHeight');
  if (!menu) return;
  const shows = isVisible && !isCovered && (METRICS.STATIC_LAYOUT || !kivo.softKeyboardShowing());
  menu.hidden = !shows;
  if (METRICS.STATIC_LAYOUT || !shows) return;
  const area = ViewUtils.mainDiv?.querySelector('.mainview');
  setClass(area, 'footerIncall', isInCall);
  setClass(area, 'withfooter', !isInCall);
}

/** Whether a menu is shown. On a desktop it always is. */
export function anyMenuShowing(): boolean {
  return METRICS.STATIC_LAYOUT;
}
