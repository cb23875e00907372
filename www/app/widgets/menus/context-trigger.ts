import { build } from '../../core/build.ts';
import { handleEvent } from '../../core/dom/events.ts';
import type { GestureEvent } from '../../core/input/gestures.ts';
import { longerTap } from '../../core/input/long-press.ts';

/** Hears the user ask for an element's context menu, in the way of the platform. */
export function handleContextTrigger(
  element: HTMLElement,
  open: (event: MouseEvent | GestureEvent) => void,
): void {
  const take = (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
    open(event as MouseEvent | GestureEvent);
  };
  if (build.ios) longerTap(element, take);
  else handleEvent(element, 'contextmenu', take);
  // An open menu passes a long press on to what lies below it.
  handleEvent(element, 'contextTrigger', take);
}
