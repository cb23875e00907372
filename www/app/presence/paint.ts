import type { PresenceRecord } from './record.ts';

/** Whoever shows people has this class, and listens for the event of the same name. */
const NAME = 'vorlpresence';

/** Tells all who show people, below the root and the root itself. Each looks whom the record is about. */
export function paint(records: Iterable<PresenceRecord>, root?: Element | null): void {
  // The browser remembers this collection until the page changes: most of a burst is about people without a row.
  const elements = Array.from((root ?? document).getElementsByClassName(NAME));
  if (root?.classList.contains(NAME)) elements.unshift(root);
  for (const record of records) {
    const event = Object.assign(new Event(NAME), { vorlpresence: record });
    for (const element of elements) element.dispatchEvent(event);
  }
}

/** Whether the user can see the element, or could by scrolling. */
export function isShown(element: Element | undefined): boolean {
  if (!element?.isConnected) return false;
  return element.getClientRects().length > 0 && getComputedStyle(element).visibility === 'visible';
}
