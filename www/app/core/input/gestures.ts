import { followPresses, swallow } from './late-press.ts';
import { endPress, keepClick } from './redrawn.ts';

/** Ways that a gesture goes. */
export const direction = { none: 1, left: 2, right: 4, up: 8, down: 16 } as const;

/** What a gesture event carries. Points and distances are in the window's pixels. */
export interface Gesture {
  center: { x: number; y: number };
  deltaX: number;
  deltaY: number;
  distance: number;
  /** One of `direction`. A drag keeps to the axis that it began on. */
  direction: number;
  /** In pixels a millisecond. */
  velocityY: number;
  pointers: readonly { clientX: number; clientY: number; identifier?: number }[];
  /** The touch, mouse or keyboard event behind the gesture. */
  srcEvent: Event;
  /** Prevents what the browser would do upon `srcEvent`. */
  preventDefault(): void;
}

export interface GestureEvent extends Event {
  readonly gesture: Gesture;
}

/** The events of gestures, and what their handlers get. */
export interface GestureEventMap {
  tap: GestureEvent;
  doubletap: GestureEvent;
  press: GestureEvent;
  pressup: GestureEvent;
  hold: GestureEvent;
  release: GestureEvent;
  dragxstart: GestureEvent;
  dragystart: GestureEvent;
  /** The browser sends these as well, without a gesture, when a link or picture is dragged. */
  dragstart: DragEvent & Partial<GestureEvent>;
  drag: DragEvent & Partial<GestureEvent>;
  dragend: DragEvent & Partial<GestureEvent>;
}

export function sendGesture(target: Element, name: keyof GestureEventMap, gesture: Gesture): boolean {
  const event = new Event(name, { bubbles: true, cancelable: true });
  return target.dispatchEvent(Object.assign(event, { gesture }));
}

/**
 * A tap is a click, by pointer or keyboard. With an event of its own, the click that follows could hit what the tap has
 * opened. The recogniser sorts out the clicks that end a drag or a long press; without one, all count.
 */
export const taps = {
  counts: (_click: MouseEvent): boolean => true,
  /** Set while something on the screen moves. Taps are then ignored. */
  areOff: false,
};

/** May be called repeatedly: a listener is only added once. */
export function hearPresses(): void {
  followPresses();
  window.addEventListener('mousedown', keepClick, { capture: true });
  window.addEventListener('click', tapByClick, { capture: true });
}

let last: MouseEvent | undefined;

function tapByClick(click: MouseEvent): void {
  endPress();
  if (!(click.target instanceof Element)) return;
  // A double click while something moves counts as one click.
  if (taps.areOff && click.detail > 1) return swallow(click);
  if (!taps.counts(click)) return;
  // The browser also clicks the field of a clicked label, with the same time stamp.
  const before = last;
  last = click;
  if (before?.timeStamp === click.timeStamp && isFieldOfLabel(click.target, before.target as Element)) return;
  const { clientX, clientY } = isKeyPress(click) ? middleOf(click.target) : click;
  const wanted = sendGesture(click.target, 'tap', {
    center: { x: clientX, y: clientY },
    deltaX: 0,
    deltaY: 0,
    distance: 0,
    direction: direction.none,
    velocityY: 0,
    pointers: [{ clientX, clientY }],
    srcEvent: click,
    preventDefault: () => click.preventDefault(),
  });
  if (!wanted) click.preventDefault();
}

function isFieldOfLabel(target: Element, clicked: Element): boolean {
  return target !== clicked && clicked.closest('label')?.control === target;
}

/** The browser reports a button's press by keyboard or screen reader as a click of `detail` 0. */
export function isKeyPress(event: Event): boolean {
  return (event as MouseEvent).detail === 0;
}

/** For clicks without a pointer, so that what opens at the pressed point opens at the element. */
function middleOf(element: Element): { clientX: number; clientY: number } {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { clientX: left + width / 2, clientY: top + height / 2 };
}
