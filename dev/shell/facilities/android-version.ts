import { html } from 'lit/html.js';
import { build } from '../../../www/app/core/build.ts';
import { describeBrowser, deviceId } from '../../../www/host/device.ts';
import { answer, page, provide, type Facility } from '../shell.ts';

const KEY = 'shell.androidVersion';

/** Unless a developer has set another one. */
const USUAL = 14;

const version = (): number => Number(localStorage.getItem(KEY)) || USUAL;

export const hasConnectionService = (): boolean => build.android && version() >= 9;

/** Files may be saved by every app. The permission that this needed is refused unasked. */
export const hasFreeStorage = (): boolean => build.android && version() >= 13;

function choose({ target }: Event): void {
  localStorage.setItem(KEY, (target as HTMLInputElement).value);
}

/** The system's version. From 9 on, calls use its connection service. */
export const androidVersion: Facility = {
  name: 'System',
  platforms: ['android'],
  install() {
    const data = { UI: deviceId(), ...describeBrowser(navigator), OJ: version() };
    provide('Quendar', { getPlatformData: () => answer(() => page.kivo.platformDataCallback(data)) });
  },
  panel: () =>
    html`<label>
      Android version at the next start
      <input type="number" min="5" max="99" value=${version()} @change=${choose} />
    </label>`,
};
