import { handleClick, handleEvent } from '../core/dom/events.ts';
import type { GestureEvent } from '../core/input/gestures.ts';

/** A press of a button, however long it lasts. Not for buttons on which a long one means something else. */
export function handlePress(element: Element, handler: (event: GestureEvent) => void): void {
  handleClick(element, handler);
  handleEvent(element, 'release', handler);
}
