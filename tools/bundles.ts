/** One classic script of the built page. */
export interface Bundle {
  /** The module that the script is made from. */
  entry: string;
  /** The script's place below dist/www/. */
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

/** The scripts that the app starts beside the page. */
export const workerScripts: Bundle[] = [
  { entry: 'www/app/core/steady-clock.worker.ts', file: 'clock.js' },
  { entry: 'www/libs/ferrun-chat/services/recorder/worklet.ts', file: 'assets/wz-chat-recorder.js' },
];

/** Only accounts with a provider of emergency locations load it. */
export const locationScript: Bundle = {
  entry: 'www/libs/raybaum-location/main.ts',
  file: 'libs/raybaum-location/raybaum-location.js',
};
