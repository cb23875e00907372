import { addClass } from './elements.ts';
import { hearPresses, type GestureEventMap } from '../input/gestures.ts';
import { LOG } from '../log.ts';
import { METRICS } from '../view/metrics.ts';
import { ViewUtils } from '../view/view-utils.ts';
import { isComposing } from '../input/composing.ts';

type EventMap = GestureEventMap & Omit<GlobalEventHandlersEventMap, keyof GestureEventMap>;
type EventOf<Name extends string> = Name extends keyof EventMap
  ? EventMap[Name]
  : Event & { detail?: unknown };

type Targets = EventTarget | Iterable<EventTarget> | null | undefined;

/** The handler as it was attached; `unhandleEvent` needs it. */
export type GuardedHandler = (event: Event) => void;

/**
 * Attaches a handler whose errors are logged and go no further. Takes the names of the document's events and of
 * gestures, and the browser's listener options: `{ signal: view.signal }` takes the handler off with the view.
 */
export function handleEvent<Name extends string>(
  target: Targets,
  name: Name,
  handler: (event: EventOf<Name>) => void,
  options?: AddEventListenerOptions | boolean,
): GuardedHandler | null {
  if (!target) return null;
  const guarded: GuardedHandler = (event) => {
    try {
      handler(event as EventOf<Name>);
    } catch (error) {
      LOG.trace(error);
      LOG.e('EventUtils', `handleEvent() callback error: ${error}`);
    }
  };
  if (name === 'tap') hearPresses();
  for (const each of allOf(target)) {
    if (name === 'tap' && METRICS.STATIC_LAYOUT && each instanceof Element && each !== ViewUtils.mainDiv) {
      addClass(each, 'tappable');
    }
    each.addEventListener(name, guarded, options);
  }
  return guarded;
}

export function unhandleEvent(
  target: Targets,
  name: string,
  guarded: GuardedHandler | null | undefined,
  options?: EventListenerOptions | boolean,
): void {
  if (!target || !guarded) return;
  for (const each of allOf(target)) each.removeEventListener(name, guarded, options);
}

/** Handles a press by finger, mouse or keyboard. */
export function handleClick(
  target: Targets,
  handler: (event: GestureEventMap['tap']) => void,
  options?: AddEventListenerOptions | boolean,
): GuardedHandler | null {
  return handleEvent(target, 'tap', handler, options);
}

/** Handles the Enter key in a field of one line. */
export function handleEnter(field: EventTarget, handler: () => void): void {
  handleEvent(field, 'keydown', (event) => {
    if (event.key === 'Enter' && !isComposing(event)) handler();
  });
}

/** Gives the targets as a list. Forms and select elements can be iterated too, but each counts as one target. */
function allOf(target: EventTarget | Iterable<EventTarget>): Iterable<EventTarget> {
  return target instanceof EventTarget ? [target] : target;
}

/** The event's point, relative to the element's place on the page when one is given. */
export function evCoords(event: Event, element?: HTMLElement | null): { x: number; y: number } {
  let { x, y } = pointOf(event);
  for (let box = element; box?.offsetParent; box = box.offsetParent as HTMLElement) {
    x -= box.offsetLeft;
    y -= box.offsetTop;
  }
  return { x, y };
}

function pointOf(event: Event & Partial<GestureEventMap['tap']>): { x: number; y: number } {
  if (event.gesture) return { ...event.gesture.center };
  const { touches, changedTouches, pageX, pageY } = event as Partial<TouchEvent & MouseEvent>;
  // The last finger that is lifted is no longer in `touches`.
  const touch = touches?.[0] ?? changedTouches?.[0];
  return touch ? { x: touch.clientX, y: touch.clientY } : { x: pageX!, y: pageY! };
}
