import { px } from './elements.ts';

/** Web views have sent the same event under each of these names. */
const endEvents = ['transitionend', 'webkitTransitionEnd', 'transitionEnd'];

/** A transition that was interrupted, or had nothing to change, sends no end event: it counts as over after this. */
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
  // The ends of transitions further down, such as a button's colour, come by here too.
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
  // Reading the style makes the browser take note of a start position that was set a moment ago.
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
