import { answer, page } from './page.ts';

/** State 0 means no network, 2 a connection. Browsers seldom tell the type. */
const status = (): [state: 0 | 2, type: string] => [navigator.onLine ? 2 : 0, ''];

export const getNetworkStatus = (): void => answer(() => page.kivo.cbNetworkStatus(...status()));

/** Tells the app of changes. The phones' builds depend on that; the browser build also listens itself. */
export function followNetwork(): void {
  for (const change of ['online', 'offline']) {
    window.addEventListener(change, () => page.ANDROID_PLUGIN?.networkStateChanged(...status()));
  }
}
