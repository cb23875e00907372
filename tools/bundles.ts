/** A classic script of the built page. */
export interface Bundle {
  /** The module from which the script is built. */
  entry: string;
  /** The script's path below dist/www/. */
  file: string;
}

/** Every platform's start script. The page loads `start.js`; its host serves the one that it wants under that name. */
export const startScripts: Bundle[] = [
  { entry: 'www/start/browser.ts', file: 'start.js' },
  { entry: 'www/start/android.ts', file: 'start.android.js' },
  { entry: 'www/start/osx.ts', file: 'start.osx.js' },
  { entry: 'www/start/win10.ts', file: 'start.win10.js' },
];

/** The scripts that follow the start script, in the order in which the page runs them. */
export const pageScripts: Bundle[] = [
  { entry: 'www/libs/mqtt/host.ts', file: 'mqtt.js' },
  { entry: 'www/libs/ferrun-sdk.bundle/host.ts', file: 'ferrun-sdk.js' },
  { entry: 'www/libs/ferrun-chat/startup/main.ts', file: 'ferrun-chat.js' },
  { entry: 'www/app/main.ts', file: 'app.js' },
];

/** Scripts that the app runs in workers. */
export const workerScripts: Bundle[] = [
  { entry: 'www/app/core/steady-clock.worker.ts', file: 'clock.js' },
  { entry: 'www/libs/ferrun-chat/services/recorder/worklet.ts', file: 'assets/wz-chat-recorder.js' },
];

/** Loaded only for accounts with a provider of emergency locations. */
export const locationScript: Bundle = {
  entry: 'www/libs/raybaum-location/main.ts',
  file: 'libs/raybaum-location/raybaum-location.js',
};
