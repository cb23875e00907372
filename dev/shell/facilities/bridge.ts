import { html } from 'lit/html.js';
import { quendar } from '../../../www/host/quendar.ts';
import { provide, shell, type Facility } from '../shell.ts';

const SHOWN = 8;

/** Passes all calls on to the browser's host, and shows the last ones. */
export const bridge: Facility = {
  name: 'Bridge',
  install() {
    // Without the log, which would fill the whole record.
    const { log: _log, ...asked } = quendar;
    provide('Quendar', asked);
  },
  panel: () =>
    html`<ol>
      ${shell.calls.slice(-SHOWN).map(({ name }) => html`<li>${name}</li>`)}
    </ol>`,
};
