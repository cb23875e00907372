import { html } from 'lit/html.js';
import { answer, page, provide, shell, type Facility } from '../shell.ts';

/** The text that the camera reads. Empty if the user closes the camera. */
let inFrontOfCamera = '';

const showCamera = (text: string) => void (inFrontOfCamera = text);

export const scanner: Facility = {
  name: 'Scanner',
  platforms: ['android', 'ios'],
  install() {
    provide('zamPlugin', { scanBarcode: () => answer(() => page.kivo.barcodeCallback(inFrontOfCamera)) });
    shell.hands.scanner = { show: showCamera };
  },
  panel: () =>
    html`<label>
      The next code reads
      <input @input=${(event: Event) => showCamera((event.target as HTMLInputElement).value)} />
    </label>`,
};

// The key for a former client's account, which is on the device before the app first starts.
const FORMER_ACCOUNT = 'shell.formerAccount';
const PREPARED = 'shell.simpleDeployment';

function leave(key?: string, record?: object): void {
  for (const each of [FORMER_ACCOUNT, PREPARED]) localStorage.removeItem(each);
  if (key) localStorage.setItem(key, JSON.stringify({ host: location.host, ...record }));
  location.reload();
}

/** What a Windows computer may know of its user: from a former client, or because the company has prepared it. */
export const preparedDevice: Facility = {
  name: 'Before the first start',
  platforms: ['win10'],
  install() {
    // Added later, as these functions belong to the platform plugin that the app puts on the window.
    addEventListener('DOMContentLoaded', () =>
      provide('PLATFORM_PLUGIN', {
        async importUser() {
          const account = localStorage.getItem(FORMER_ACCOUNT);
          if (!account) throw new Error('No former client has left an account');
          return JSON.parse(account);
        },
        getSimpleDeploymentData: async () => localStorage.getItem(PREPARED) ?? '',
      }),
    );
  },
  panel() {
    const ann = { username: 'ann', password: 'pw1' };
    return html`
      <button @click=${() => leave(FORMER_ACCOUNT, { ...ann, sipUserName: '82001' })}>
        Ann’s former client
      </button>
      <button @click=${() => leave(PREPARED, ann)}>Prepared for Ann</button>
      <button @click=${() => leave(PREPARED)}>Only the server</button>
      <button @click=${() => leave()}>Nothing</button>
    `;
  },
};
