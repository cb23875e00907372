import { METRICS } from './metrics.ts';

/** The sizes of the body's text and of a row's two lines, in px. */
const TEXT = 14;
const ROW_LINES = 40;
const MENU_LINE = 20;
/** The enlargement from which a name and a date no longer stand side by side. */
const LARGE = 1.25;

/**
 * Adapts the sizes of rows, tabs and bars to the text. A phone's shell enlarges only the text itself, as its user
 * has set the system's font.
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
