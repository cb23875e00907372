import { setClass } from '../../../core/dom/elements.ts';
import { isFocusLost } from '../../../core/input/focus.ts';

/** A screen without a title takes the focus itself. */
export function focusHeading(page: HTMLElement): void {
  if (page.contains(document.activeElement)) return;
  const heading = page.querySelector<HTMLElement>('h1[tabindex], section[tabindex]') ?? page;
  heading.focus({ preventScroll: true });
}

/** What lies beside a page keeps the focus; what it covers does not. */
export function focusCoveringPage(page: HTMLElement): void {
  if (isFocusLost()) focusHeading(page);
}

/** What lies below all pages is neither drawn nor read out, and takes no focus. Inert, it would take a frame's time. */
export function coverMain(element: HTMLElement, isCovered: boolean): void {
  setClass(element, 'covered-main', isCovered);
  element.ariaHidden = isCovered ? 'true' : null;
}
