import type { GestureEventMap } from '../input/gestures.ts';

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
