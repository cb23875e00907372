import { html, nothing, type TemplateResult } from 'lit/html.js';

/** The icon of a location. If that is unknown, it has another shape and not only another colour. */
export function pin(isKnown: boolean, look = ''): TemplateResult {
  const mark = isKnown ? nothing : html`<span class="icon icon-warning-filled"></span>`;
  return html`<span class="raybaum-pin ${look}"><span class="icon icon-location"></span>${mark}</span>`;
}
