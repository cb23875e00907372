import { html } from 'lit/html.js';
import { describeBrowser, deviceId } from '../../../www/host/device.ts';
import { answer, page, provide, type Facility } from '../shell.ts';

const KEY = 'shell.androidVersion';

export const hasConnectionService = (): boolean => Number(localStorage.getItem(KEY)) >= 9;

function choose({ target }: Event): void {
  localStorage.setItem(KEY, (target as HTMLInputElement).value);
}

/** The system's version, if a developer has set one. From 9 on, calls use its connection service. */
export const androidVersion: Facility = {
  name: 'System',
  platforms: ['android'],
  install() {
    const OJ = Number(localStorage.getItem(KEY));
    if (!OJ) return;
    const data = { UI: deviceId(), ...describeBrowser(navigator), OJ };
    provide('Quendar', { getPlatformData: () => answer(() => page.kivo.platformDataCallback(data)) });
  },
  panel: () =>
    html`<label>
      Android version at the next start
      <input type="number" min="5" max="99" value=${localStorage.getItem(KEY) ?? ''} @change=${choose} />
    </label>`,
};
