import { html } from 'lit/html.js';
import type { IconName } from '../../../styles/icons.ts';
import { draw } from '../../core/draw.ts';
import { icon } from '../../widgets/icon.ts';

/** A page with nothing on it, and why. */
export function drawEmptyPage(container: HTMLElement, image: IconName, title: string, text: string): void {
  draw(
    container,
    html`<div class="empty-page">
      <span class="empty-page-icon"><span class=${icon(image)}></span></span>
      <h2>${title}</h2>
      <p>${text}</p>
    </div>`,
  );
}
