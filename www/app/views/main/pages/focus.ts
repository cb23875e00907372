import { setClass } from '../../../core/dom/elements.ts';
import { isFocusLost } from '../../../core/input/focus.ts';

/** Puts the focus on the page's title, or on a screen that has none. */
export function focusHeading(page: HTMLElement): void {
  if (page.contains(document.activeElement)) return;
  const heading = page.querySelector<HTMLElement>('h1[tabindex], section[tabindex]') ?? page;
  heading.focus({ preventScroll: true });
}

/** Moves the focus to a page, unless something beside that has it. */
export function focusCoveringPage(page: HTMLElement): void {
  if (isFocusLost()) focusHeading(page);
}

/**
 * Takes what lies below all pages out of sight, of screen readers and of the focus. To make it inert would take a
 * frame's time.
 */
export function coverMain(element: HTMLElement, isCovered: boolean): void {
  setClass(element, 'covered-main', isCovered);
  element.ariaHidden = isCovered ? 'true' : null;
}
