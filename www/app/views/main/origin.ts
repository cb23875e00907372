import { addClass, hasClass, removeClass } from '../../core/elements.ts';
import { kivo } from '../../core/kivo.ts';
import { METRICS } from '../../core/metrics.ts';

/** The row of a list from which the page beside it was opened. */
export interface OriginElement extends HTMLElement {
  kivoOnHighlight?(): void;
  kivoOnHighlightRemoved?(): void;
}

const HIGHLIGHT = 'active-page-origin';

export function setOriginElement(element?: OriginElement | null): void {
  removeActivePageHighlight();
  kivo.app.pages.originEl = element ?? null;
  if (METRICS.isSplitScreen()) addActivePageHighlight();
}

/** Also after the layout has changed: beside its page, the row shows where the page came from. */
export function addActivePageHighlight(): void {
  const element = kivo.app.pages.originEl as OriginElement | null | undefined;
  if (!element || hasClass(element, HIGHLIGHT)) return;
  addClass(element, HIGHLIGHT);
  element.kivoOnHighlight?.();
}

export function removeActivePageHighlight(): void {
  const element = kivo.app.pages.originEl as OriginElement | null | undefined;
  if (!element) return;
  removeClass(element, HIGHLIGHT);
  element.kivoOnHighlightRemoved?.();
  kivo.app.pages.originEl = null;
}
