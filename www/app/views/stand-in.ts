import { html } from 'lit/html.js';
import type { IconName } from '../../styles/icons.ts';
import { draw } from '../core/draw.ts';
import { Locale } from '../core/locale.ts';
import type { Screen } from '../application/screens.ts';
import { pageNames } from './main/pages.ts';
import { icon } from '../widgets/icon.ts';

const icons: Partial<Record<string, IconName>> = {
  phonevoicemail: 'voicemail',
  phonecallhistory: 'history',
  contacts: 'contacts',
  ringgroup: 'group',
  zebcreate: 'conference',
  chat: 'chat',
  quillo: 'chat',
};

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

/** Says that the page is still to come. */
const standIn: Screen = (view) => {
  const { PageToCome, PageToComeText } = Locale.S;
  drawEmptyPage(view.container, icons[view.name] ?? 'news', PageToCome, PageToComeText);
};

/** Stand where a page of the main area has no screen of its own yet. */
export const standIns = Object.fromEntries(pageNames.map((name) => [`view${name}`, standIn]));
