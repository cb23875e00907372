import type { PresenceRecord } from './record.ts';

/** The class of elements that show people, and the name of the event they listen for. */
const NAME = 'vorlpresence';

/** Sends the records to all elements that show people, including the root. Each element filters by the record's id. */
export function paint(records: Iterable<PresenceRecord>, root?: Element | null): void {
  // Browsers cache this collection until the DOM changes, which makes a burst of records cheap.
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
