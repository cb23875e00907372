import { answer, page } from './page.ts';

/** State 0 means no network, 2 a connection. Browsers seldom tell the type. */
const status = (): [state: 0 | 2, type: string] => [navigator.onLine ? 2 : 0, ''];

/** With some VPNs, browsers say that they are offline and aren't. So the page's own server is asked before that counts. */
export async function getNetworkStatus(): Promise<void> {
  const isOnline = navigator.onLine || (await hasServer());
  answer(() => page.kivo.cbNetworkStatus(isOnline ? 2 : 0, ''));
}

const hasServer = (): Promise<boolean> =>
  fetch(location.href, { method: 'HEAD', cache: 'no-store' }).then(
    () => true,
    () => false,
  );

/** Tells the app of changes. The phones' builds depend on that; the browser build also listens itself. */
export function followNetwork(): void {
  for (const change of ['online', 'offline']) {
    window.addEventListener(change, () => page.ANDROID_PLUGIN?.networkStateChanged(...status()));
  }
}
