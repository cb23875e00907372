import { html } from 'lit/html.js';
import { provide, shell, type Facility } from '../shell.ts';

const AUTO_START = 'shell.autoStart';

const app = globalThis as unknown as {
  settings: { contactSrc?: Record<string, boolean>; setAwayAfter?: number; callFloaterEnabled?: boolean };
  kivo: { app: { addAppMessageListener(listener: { onMessage(message: { name: string }): unknown }): void } };
};

const USUAL_MINUTES = 15;

/** In minutes; undefined for never. */
let awayAfter: number | undefined;
let hasFloater = false;

/** Reads the app's settings, as a shell does: the app only tells it of changes. */
function readSettings(): void {
  const { setAwayAfter = USUAL_MINUTES, callFloaterEnabled } = app.settings;
  awayAfter = setAwayAfter > 0 ? setAwayAfter : undefined;
  hasFloater = Boolean(callFloaterEnabled);
  app.settings.contactSrc ??= { _default_: true, 'Outlook-Contacts': false, 'People-Family': false };
  shell.changed();
}

/**
 * What a Windows shell does for the app's settings: the timer for being away, the start with the system, and
 * address books.
 */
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
    // After the load: the app makes its namespace itself, and has its settings once it shows a page.
    addEventListener('load', () => {
      provide('kivo', {
        stopAwayTimer: () => (awayAfter = undefined),
        updateAwayTimer: (ms: number) => (awayAfter = ms / 60_000),
      });
      app.kivo.app.addAppMessageListener({
        onMessage: ({ name }) => ['showPageComplete', 'addSettingElement'].includes(name) && readSettings(),
      });
    });
  },
  panel: () =>
    html`<p>Away ${awayAfter ? `after ${awayAfter} minutes` : 'never'}.</p>
      <p>A call has ${hasFloater ? 'a' : 'no'} floater.</p>
      <p>
        The app ${localStorage.getItem(AUTO_START) === 'true' ? 'starts' : 'does not start'} with the system.
      </p>`,
};
