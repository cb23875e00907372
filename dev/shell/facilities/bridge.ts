import { html } from 'lit/html.js';
import { quendar } from '../../../www/host/quendar.ts';
import { app } from '../app.ts';
import { provide, shell, type Facility } from '../shell.ts';

const SHOWN = 8;

/** Passes all calls on to the browser's host, and shows the last ones. */
export const bridge: Facility = {
  name: 'Bridge',
  install() {
    // Without the log, which would fill the whole record.
    const { log: _log, ...asked } = quendar;
    provide('Quendar', asked);
    // Shells have null for what isn't there at the start.
    addEventListener('load', () => {
      const { onStdLoad } = app;
      app.onStdLoad = (...given) => onStdLoad(...given.map((value) => value || null));
    });
  },
  panel: () =>
    html`<ol>
      ${shell.calls.slice(-SHOWN).map(({ name }) => html`<li>${name}</li>`)}
    </ol>`,
};
