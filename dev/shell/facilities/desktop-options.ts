import { html } from 'lit/html.js';
import { provide, type Facility } from '../shell.ts';

const AUTO_START = 'shell.autoStart';

const app = globalThis as unknown as {
  settings: { contactSrc?: Record<string, boolean> };
  kivo: { app: { addAppMessageListener(listener: { onMessage(message: { name: string }): unknown }): void } };
};

function enterSources(): void {
  app.settings.contactSrc ??= { _default_: true, 'Outlook-Contacts': false, 'People-Family': false };
}

/** In minutes; none for never. */
let awayAfter: number | undefined = 15;

/** What a Windows shell keeps for the app's settings: the away timer, the start with the system, address books. */
export const desktopOptions: Facility = {
  name: 'Options',
  platforms: ['win10'],
  install() {
    const startsWithSystem = () => localStorage.getItem(AUTO_START) === 'true';
    provide('zamPlugin', {
      launchOnStart: (on: boolean) => localStorage.setItem(AUTO_START, String(on)),
      launchOnStartStatus: startsWithSystem,
      setDefaultIMProvider() {},
      setVoicemailOutputDevices() {},
      notifyLogLevel() {},
    });
    // The app makes its namespace itself, and has its settings once it shows a page.
    addEventListener('load', () => {
      provide('kivo', {
        stopAwayTimer: () => (awayAfter = undefined),
        updateAwayTimer: (ms: number) => (awayAfter = ms / 60_000),
      });
      app.kivo.app.addAppMessageListener({
        onMessage: ({ name }) => name === 'showPageComplete' && enterSources(),
      });
    });
  },
  panel: () =>
    html`<p>Away ${awayAfter ? `after ${awayAfter} minutes` : 'never'}.</p>
      <p>
        The app ${localStorage.getItem(AUTO_START) === 'true' ? 'starts' : 'does not start'} with the system.
      </p>`,
};
