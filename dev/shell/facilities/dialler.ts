import { html, nothing, render } from 'lit/html.js';
import { build } from '../../../www/app/core/build.ts';
import { quendar } from '../../../www/host/quendar.ts';
import { provide, type Facility } from '../shell.ts';

const look = {
  position: 'fixed',
  inset: 'auto 8px 8px',
  zIndex: '100001',
  font: '16px/1.5 system-ui',
  color: '#fff',
  textAlign: 'center',
  background: '#1f2933',
  borderRadius: '12px',
};

let sheet: HTMLElement | undefined;

/** The phone's own dialler, which gets numbers from the app. It only shows them. */
export const dialler: Facility = {
  name: 'Dialler',
  platforms: ['android', 'ios'],
  install() {
    provide('zamPlugin', { nativeCallAvailable: () => true, makeCall });
    if (build.ios) provide('Quendar', { externalUrl });
  },
};

const openPage = quendar.externalUrl;

/** An iPhone dials what an address of calls has as its path. */
function externalUrl(url: string): void {
  const { protocol, pathname } = new URL(url);
  if (protocol === 'tel:') makeCall(pathname);
  else openPage(url);
}

function makeCall(address: string): void {
  const number = decodeURIComponent(address.replace(/^tel:/, ''));
  sheet ??= makeSheet();
  render(
    html`<div role="status" aria-label="The phone’s dialler" style="padding: 16px">
      <div>The phone dials <b>${number}</b></div>
      <button @click=${() => render(nothing, sheet!)}>Back to the app</button>
    </div>`,
    sheet,
  );
}

/** Outside of the body, which belongs to the app. */
function makeSheet(): HTMLElement {
  const element = document.createElement('div');
  Object.assign(element.style, look);
  return document.documentElement.appendChild(element);
}
