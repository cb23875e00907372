import { handleClick, handleEvent } from '../core/dom/events.ts';
import type { GestureEvent } from '../core/input/gestures.ts';

/** Hears presses of a button, however long they last. Not for buttons on which a long press has its own meaning. */
export function handlePress(element: Element, handler: (event: GestureEvent) => void): void {
  handleClick(element, handler);
  handleEvent(element, 'release', (event) => {
    const { x, y } = event.gesture.center;
    // A long press may have opened a menu over the button. Only clicks are kept from a disabled one by the browser.
    if (element.contains(document.elementFromPoint(x, y)) && !element.matches(':disabled')) handler(event);
  });
}
