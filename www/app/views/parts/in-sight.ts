import { on } from '../../core/bus.ts';
import { handleEvent } from '../../core/dom/events.ts';
import { kivo } from '../../core/kivo.ts';
import { isCovered } from './behind-call.ts';

/**
 * After these messages the user may see a page again. "setBackButton" follows every change of the page stack, and
 * "nativeUiChange" the coming and going of a call's or a meeting's screen.
 */
const chances = [
  'clearNotifications',
  'appForegrounded',
  'appResumed',
  'setBackButton',
  'nativeUiChange',
] as const;

/** Whether the app is in front, with nothing over the element. */
export const isInSight = (element: Element): boolean =>
  !kivo.backgrounded && !document.hidden && !isCovered(element);

/** Calls `look` whenever something may have come back into sight. */
export function onChanceToSee(look: () => void, signal: AbortSignal): void {
  for (const name of chances) on(name, look, signal);
  handleEvent(document, 'visibilitychange', look, { signal });
}
