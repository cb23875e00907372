import { METRICS } from './metrics.ts';

/** The sizes of the body's text and of a row's two lines, in px. */
const TEXT = 14;
const ROW_LINES = 40;
const MENU_LINE = 20;
/** The scale from which a name and its date don't fit side by side. */
const LARGE = 1.25;

/**
 * Adapts the sizes of rows, tabs and bars to the text. If the user enlarges the system's font, a phone's shell only
 * enlarges the text itself.
 */
export function growWithText(): void {
  const scale = parseFloat(getComputedStyle(document.body).fontSize) / TEXT;
  if (METRICS.STATIC_LAYOUT || !(scale > 1)) return;
  const { style, classList } = document.documentElement;
  const { general } = METRICS;
  general.contactElementHeight += Math.round(ROW_LINES * (scale - 1));
  general.popupListItemH += Math.round(MENU_LINE * (scale - 1));
  style.setProperty('--text-scale', String(scale));
  style.setProperty('--contact-element-height', `${general.contactElementHeight}px`);
  style.setProperty('--popup-list-item-h', `${general.popupListItemH}px`);
  classList.toggle('large-text', scale >= LARGE);
}
