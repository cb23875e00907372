import { render } from 'lit/html.js';

/** lit-html remembers what it drew on the node before which it draws; this one is ours. */
const markers = new WeakMap<Element, Comment>();

/**
 * Draws a template at the end of an element, and brings it up to date when called again. Whoever empties the
 * element by hand, as views do when they end, takes the marker out too, and the next call draws afresh.
 */
export function draw(element: HTMLElement, template: unknown): void {
  let marker = markers.get(element);
  if (marker?.parentNode !== element) {
    marker = element.appendChild(document.createComment(''));
    markers.set(element, marker);
  }
  render(template, element, { renderBefore: marker });
}
