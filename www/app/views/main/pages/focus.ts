import { METRICS } from '../../../core/view/metrics.ts';
import { focusHolder } from '../../../widgets/row-button.ts';

export function focusHeading(page: HTMLElement): void {
  if (page.contains(document.activeElement)) return;
  page.querySelector<HTMLElement>('h1[tabindex]')?.focus({ preventScroll: true });
}

/** What lies beside a page keeps the focus; what it covers does not. */
export function focusCoveringPage(page: HTMLElement): void {
  const { activeElement } = document;
  // Browsers take it from what is inert only a moment later.
  if (activeElement === document.body || activeElement?.closest('[inert]')) focusHeading(page);
}

/** Where the user was before a page covered it. On phones it could open the keyboard. */
export function returnFocus(opener: Element | null): void {
  if (!METRICS.STATIC_LAYOUT || document.activeElement !== document.body) return;
  // The search's panel would spring open.
  if (opener?.closest('[role=search]')) return;
  const target = focusHolder(opener);
  if (target instanceof HTMLElement && target.isConnected) target.focus({ preventScroll: true });
}
