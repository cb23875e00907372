import { html, nothing } from 'lit/html.js';
import { icon, type IconName } from '../../widgets/icon.ts';

// Small likenesses of the app's own screens.

const menuIcons: readonly IconName[] = ['home-filled', 'call', 'chat', 'contacts'];

export const image = (name: IconName) => html`<span class=${icon(name)}></span>`;

const face = (mark?: string, picture: IconName = 'person-filled') =>
  html`<span class="wt-face"
    >${image(picture)}${mark ? html`<i class=${`user-stat pres-stat-${mark}`}></i>` : nothing}</span
  >`;

/** Which part of the window the page is about. */
type Spot = 'menu' | 'user' | 'more' | 'footer';

export function appWindow(content: unknown, spot?: Spot): unknown {
  const lit = (part: Spot, className: string) => (part === spot ? `${className} wt-spot` : className);
  return html`<div class="wt-window" aria-hidden="true">
    <div class=${lit('menu', 'wt-menu')}>${menuIcons.map(image)}</div>
    <div class="wt-bar">
      <span class="wt-stroke"></span>
      <span class=${lit('more', 'wt-more')}>${image('more')}</span>
      <span class=${lit('user', 'wt-user')}>${face('online')}</span>
    </div>
    <div class="wt-content">${content}</div>
  </div>`;
}

export function tiles(withNew = false): unknown {
  const faces = [
    face('online'),
    face('busy'),
    face('away'),
    face('', 'group-filled'),
    face('', 'call-filled'),
  ];
  const tile = (picture: unknown) =>
    html`<div class="wt-tile">${picture}<span class="wt-stroke"></span></div>`;
  const last = withNew ? html`<div class="wt-tile wt-spot">${image('add')}</div>` : tile(face('', 'globe'));
  return html`<div class="wt-tiles">${faces.map(tile)}${last}</div>`;
}

/** Lines of a list or a menu: an icon, a stroke or a text, and perhaps something at the right. */
export function rows(
  lines: readonly { icon: IconName; text?: string; side?: unknown; spot?: boolean }[],
): unknown {
  return lines.map(
    ({ icon: name, text, side, spot }) =>
      html`<div class=${spot ? 'wt-row wt-spot' : 'wt-row'}>
        ${image(name)}${text ? html`<span>${text}</span>` : html`<span class="wt-stroke"></span>`}${side}
      </div>`,
  );
}

export const toggle = (isOn: boolean) => html`<span class=${isOn ? 'wt-toggle on' : 'wt-toggle'}></span>`;

/** A dialog in which one answer can be pressed. */
export function prompt(
  title: string,
  text: string,
  answers: readonly string[],
  right: string,
  press: () => void,
) {
  const answer = (label: string) =>
    html`<button type="button" ?disabled=${label !== right} @tap=${press}>${label}</button>`;
  return html`<div class="wt-prompt">
    <strong>${title}</strong><span class="numbers">${text}</span>${answers.map(answer)}
  </div>`;
}

export const numbered = (number: number, text: string) =>
  html`<p class="walkthroughTextWithCircle"><span class="walkthroughCircle">${number}</span>${text}</p>`;

export const bubble = (text: string) => html`<p class="wtBubbleBody">${text}</p>`;
