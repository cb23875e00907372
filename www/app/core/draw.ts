import { render } from 'lit/html.js';

/** The comment before which `draw` renders in each element. lit-html keeps what it drew on that node. */
const markers = new WeakMap<Element, Comment>();

/**
 * Draws a template at the end of an element; called again, updates it. If the element has been emptied by hand,
 * as views do when they end, the marker is gone too, and the next call draws everything anew.
 */
export function draw(element: HTMLElement, template: unknown): void {
  let marker = markers.get(element);
  if (marker?.parentNode !== element) {
    marker = element.appendChild(document.createComment(''));
    markers.set(element, marker);
  }
  render(template, element, { renderBefore: marker });
}

/**
 * Browsers that translate the page wrap each text in a `font` element. lit-html takes that for its text node and writes
 * updates to `data`, where nobody would see them.
 */
export function drawOverTranslations(): void {
  Object.defineProperty(HTMLFontElement.prototype, 'data', {
    configurable: true,
    set(this: HTMLFontElement, text: unknown) {
      this.replaceWith(String(text));
    },
  });
}
