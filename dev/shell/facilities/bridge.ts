import { html } from 'lit/html.js';
import { quendar } from '../../../www/host/quendar.ts';
import { provide, shell, type Facility } from '../shell.ts';

const SHOWN = 8;

/** Leaves the work to the browser host, and shows what the app asked last. */
export const bridge: Facility = {
  name: 'Bridge',
  install() {
    // The log would crowd all else out of the record.
    const { log: _log, ...asked } = quendar;
    provide('Quendar', asked);
  },
  panel: () =>
    html`<ol>
      ${shell.calls.slice(-SHOWN).map(({ name }) => html`<li>${name}</li>`)}
    </ol>`,
};
