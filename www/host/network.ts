import { answer, page } from './page.ts';

/** 0 is no network, 2 a connection; browsers seldom tell of which kind. */
const status = (): [state: 0 | 2, type: string] => [navigator.onLine ? 2 : 0, ''];

export const getNetworkStatus = (): void => answer(() => page.kivo.cbNetworkStatus(...status()));

/** The app's browser build listens to the page itself, the phone's waits to be told. */
export function followNetwork(): void {
  for (const change of ['online', 'offline']) {
    window.addEventListener(change, () => page.ANDROID_PLUGIN?.networkStateChanged(...status()));
  }
}
