/** What a gesture event carries. Points and distances are in the window's pixels. */
export interface Gesture {
  center: { x: number; y: number };
  deltaX: number;
  deltaY: number;
  distance: number;
  direction: number;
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

export const taps = {
  /** Set by the recogniser that raises them for pointers. Until there is one, every click is a tap. */
  recognised: false,
};

/**
 * Makes a keyboard's press of a button a tap: the browser reports it as a click of `detail` 0.
 * May be called again and again, since a listener that is there already is not added twice.
 */
export function hearPresses(): void {
  window.addEventListener('click', tapByClick, { capture: true });
}

function tapByClick(click: MouseEvent): void {
  const byKeyboard = click.detail === 0;
  if (!(click.target instanceof Element) || (taps.recognised && !byKeyboard)) return;
  const { clientX, clientY } = byKeyboard ? middleOf(click.target) : click;
  const gesture: Gesture = {
    center: { x: clientX, y: clientY },
    deltaX: 0,
    deltaY: 0,
    distance: 0,
    direction: 0,
    velocityY: 0,
    pointers: [{ clientX, clientY }],
    srcEvent: click,
    preventDefault: () => click.preventDefault(),
  };
  const tap = new Event('tap', { bubbles: true, cancelable: true });
  click.target.dispatchEvent(Object.assign(tap, { gesture }));
}

/** Stands in for the pointer, so that what opens at the pressed point opens at the element. */
function middleOf(element: Element): { clientX: number; clientY: number } {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { clientX: left + width / 2, clientY: top + height / 2 };
}
