import { kivo } from '../../core/kivo.ts';

/** Whether the element is out of sight, as a call's screen or another page lies over it. */
export const isCovered = (element: Element): boolean => element.closest('[inert], .behind-call') !== null;

/** Whether the page on top waits behind a call, which has come beside the list. Its row brings it back. */
export function isPageBehindCall(): boolean {
  return kivo.app.pages.topView?.()?.page.matches('.behind-call') ?? false;
}
