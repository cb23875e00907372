/** "whole": all but a tenth of it shows, or as much as the list has room for. */
export type Sight = 'away' | 'partly' | 'whole';

const wholeShare = 0.9;
const listeners = new WeakMap<Element, (sight: Sight) => void>();
/** One observer serves all items of a list. */
const observers = new WeakMap<Element | Document, IntersectionObserver>();

/** Tells how much of an element shows in its list, until the returned function is called. */
export function watchSight(
  element: Element,
  list: Element | undefined,
  tell: (sight: Sight) => void,
): () => void {
  const root = list ?? document;
  if (!observers.has(root))
    observers.set(root, new IntersectionObserver(report, { root, threshold: [0, wholeShare] }));
  const observer = observers.get(root)!;
  listeners.set(element, tell);
  observer.observe(element);
  return () => observer.unobserve(element);
}

function report(entries: IntersectionObserverEntry[]): void {
  for (const { target, isIntersecting, intersectionRatio, boundingClientRect, rootBounds } of entries) {
    const isTooTall = boundingClientRect.height > (rootBounds?.height ?? Infinity);
    const seen = intersectionRatio >= wholeShare || isTooTall ? 'whole' : 'partly';
    listeners.get(target)?.(isIntersecting ? seen : 'away');
  }
}
