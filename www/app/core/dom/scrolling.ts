import type { GestureEventMap } from '../input/gestures.ts';
import { LOG } from '../log.ts';
import { handleEvent } from './events.ts';

/** Keeps a drag that starts in certain elements from moving the whole page, as iOS would, while lists in them scroll. */
export const scrolling = {
  blocked: [] as HTMLElement[],
  allowed: [] as HTMLElement[],

  blockFrom(element: HTMLElement): void {
    add(scrolling.blocked, element, preventDrag);
  },
  unblockFrom(element: HTMLElement): void {
    remove(scrolling.blocked, element, preventDrag);
  },

  /** A drag that starts in the child is not blocked by elements further up, as long as the child can scroll. */
  allowChild(element: HTMLElement): void {
    add(scrolling.allowed, element, keepFromBlocks);
  },
  removeChild(element: HTMLElement): void {
    remove(scrolling.allowed, element, keepFromBlocks);
  },
};

function add(list: HTMLElement[], element: HTMLElement, listener: (event: Event) => void): void {
  if (list.includes(element)) return;
  list.push(element);
  element.addEventListener('dragstart', listener);
}

function remove(list: HTMLElement[], element: HTMLElement, listener: (event: Event) => void): void {
  if (!list.includes(element)) return;
  list.splice(list.indexOf(element), 1);
  element.removeEventListener('dragstart', listener);
}

function preventDrag(event: Event): void {
  const { gesture } = event as GestureEventMap['dragstart'];
  (gesture ?? event).preventDefault();
}

function keepFromBlocks(event: Event): void {
  const child = event.currentTarget as HTMLElement;
  const scrolls = child.scrollHeight > child.clientHeight || child.scrollWidth > child.clientWidth;
  if (scrolls) event.stopPropagation();
}

const STEP_MS = 10;

/** Moves a scrolled element to its top in ten steps. */
export function scrollTop(element: HTMLElement): void {
  if (element.scrollTop <= 0) return;
  // Stops a list that still coasts on iOS: it would go on from where it is.
  element.style.setProperty('-webkit-overflow-scrolling', 'auto');
  setTimeout(() => {
    element.style.setProperty('-webkit-overflow-scrolling', 'touch');
    LOG.d('scrollTop', `initial scroll top : ${element.scrollTop}`);
    const step = Math.max(Math.floor(element.scrollTop / 10), 1);
    element.scrollTop -= step;
    const timer = setInterval(() => {
      if (element.scrollTop <= 0) clearInterval(timer);
      else element.scrollTop -= step;
    }, STEP_MS);
  }, STEP_MS);
}

/** Lets the wheel scroll a list also over what stands beside it, unless that scrolls itself. */
export function takeWheel(list: HTMLElement, area: HTMLElement): void {
  const take = ({ deltaY, ctrlKey, target }: WheelEvent) => {
    // With Ctrl, the wheel changes the size of everything.
    if (ctrlKey || list.contains(target as Node) || area.scrollHeight > area.clientHeight) return;
    list.scrollBy(0, deltaY);
  };
  handleEvent(area, 'wheel', take, { passive: true });
}
