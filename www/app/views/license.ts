import { html } from 'lit/html.js';
import { templates } from '../../templates/templates.g.ts';
import { nameBy } from '../widgets/layers.ts';
import { draw } from '../core/draw.ts';
import { kivo } from '../core/kivo.ts';
import { Locale } from '../core/locale.ts';
import type { Markup } from '../core/markup.ts';
import { alt } from '../core/tracing/usage-metrics.ts';
import { readResource } from '../core/own-files.ts';
import { ViewUtils } from '../core/view/view-utils.ts';
import type { JSView } from '../core/view/view.ts';

/** The terms of use: to accept before the first login, or just to read. */
export function viewlicense(view: JSView, { displayOnly = false }: { displayOnly?: boolean }): void {
  kivo.logCheckpoint(alt.checkpoint.ViewEULA);
  const frame = ViewUtils.initElement(view.container, templates.license);
  nameBy(frame.license, frame.heading);

  // The document ships with the page, so its markup may stand as it is.
  void readResource('resources/html/licence.html').then((text) => {
    if (!view.viewRemoved) ViewUtils.initElement(frame.license, text as Markup<object>);
  });

  if (displayOnly) {
    const close = () => kivo.app.sendBroadcastMessage({ name: 'removeSubPage', view });
    draw(
      frame.cancel,
      html`<button type="button" class="button" @click=${close}>${Locale.S.Cancel}</button>`,
    );
  } else {
    const accept = () => kivo.app.onLicenseAccepted();
    draw(
      frame.button,
      html`<button type="button" class="button button-go" @click=${accept}>${Locale.S.Accept}</button>`,
    );
  }
  frame.heading.focus();
}
