import { html, nothing, type TemplateResult } from 'lit/html.js';

/** An unknown location has a mark with a shape of its own, not only another colour. */
export function pin(isKnown: boolean, look = ''): TemplateResult {
  const mark = isKnown ? nothing : html`<span class="icon icon-warning-filled"></span>`;
  return html`<span class="raybaum-pin ${look}"><span class="icon icon-location"></span>${mark}</span>`;
}
