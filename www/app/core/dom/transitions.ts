import { px } from './elements.ts';

/** The names under which web views have sent the event at a transition's end. */
const endEvents = ['transitionend', 'webkitTransitionEnd', 'transitionEnd'];

/**
 * How long to wait for the end event after a transition should be over, in ms. None comes if it was interrupted
 * or had nothing to change.
 */
const GRACE_MS = 300;

/** Starts a transition and calls `done` once: at its end or, with a time limit, soon after it should have ended. */
export function runTransition(
  element: HTMLElement,
  start: () => void,
  done: () => void,
  duration = 0,
  timeLimit = false,
): void {
  const listening = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const finish = () => {
    clearTimeout(timer);
    listening.abort();
    done();
  };
  // The end events of transitions further down, such as a button's colour, also arrive here.
  const onEnd = (event: Event) => event.target === element && finish();
  for (const name of endEvents) element.addEventListener(name, onEnd, { signal: listening.signal });
  if (timeLimit) timer = setTimeout(finish, duration + GRACE_MS);
  start();
}

export function runTransitionWithTimeout(
  element: HTMLElement,
  start: () => void,
  done: () => void,
  duration: number,
): void {
  runTransition(element, start, done, duration, true);
}

/** A distance in pixels; null leaves the axis at 0, and null for both clears the transform. */
type Offset = number | null | undefined;

export function setTranslate(element: HTMLElement, x: Offset, y: Offset): void {
  const cleared = x == null && y == null;
  element.style.transform = cleared ? '' : `translate3d(${px(x ?? 0)}, ${px(y ?? 0)}, 0px)`;
}

export function setTranslateX(element: HTMLElement, x: Offset): void {
  setTranslate(element, x, null);
}

export function setTranslateY(element: HTMLElement, y: Offset): void {
  setTranslate(element, null, y);
}

/** Moves the element from where it stands to the offset. */
export function easeIntoPlace(
  element: HTMLElement,
  x: Offset,
  y: Offset,
  done?: (element: HTMLElement) => void,
  duration = 500,
): void {
  if (duration === 0) {
    setTranslate(element, x, y);
    done?.(element);
    return;
  }
  // Reading the style makes the browser apply a start position that was set just before.
  void getComputedStyle(element).transform;
  element.style.transition = `transform ${duration}ms`;
  runTransitionWithTimeout(
    element,
    () => setTranslate(element, x, y),
    () => {
      element.style.transition = '';
      done?.(element);
    },
    duration,
  );
}

export function easeIntoPlaceX(
  element: HTMLElement,
  x: Offset,
  done?: (element: HTMLElement) => void,
  duration?: number,
): void {
  easeIntoPlace(element, x, null, done, duration);
}

export function easeIntoPlaceY(
  element: HTMLElement,
  y: Offset,
  done?: (element: HTMLElement) => void,
  duration?: number,
): void {
  easeIntoPlace(element, null, y, done, duration);
}
