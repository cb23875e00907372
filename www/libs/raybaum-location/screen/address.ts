import { html, nothing, type TemplateResult } from 'lit/html.js';
import { join } from 'lit/directives/join.js';
import type { AddressField, EmergencyLocation } from '../model/records.ts';

const lines: AddressField[][] = [
  ['locationName'],
  ['locationInfo', 'street'],
  ['city', 'postalCode', 'state', 'country'],
];

/** An address in three lines. Parts that differ from the user's own address are marked. */
export function addressView(location: EmergencyLocation, userLocation = location): TemplateResult {
  const part = (field: AddressField) =>
    location[field] === userLocation[field] ? location[field] : html`<mark>${location[field]}</mark>`;
  const line = (fields: AddressField[]) => {
    const present = fields.filter((field) => location[field]);
    const look = fields[0] === 'locationName' ? 'raybaum-name' : nothing;
    return present.length ? html`<span class=${look}>${join(present.map(part), ', ')}</span> ` : nothing;
  };
  return html`<span class="raybaum-address">${lines.map(line)}</span>`;
}
