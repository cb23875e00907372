import { browserPlugin } from './browser-plugin.ts';
import { followLocationPermission } from './geofences.ts';
import { followVisibility } from './lifecycle.ts';
import { keepLogOverReload } from './log.ts';
import { nativePlugin } from './native-plugin.ts';
import { followNetwork } from './network.ts';
import { notices } from './notices.ts';
import { followPermissions } from './permissions.ts';
import { progress, quendar, toolbar } from './quendar.ts';
import { readAddress } from './start.ts';
import { ensureStorage } from './storage.ts';
import { sendFiles } from './uploads.ts';

/**
 * Makes the plain browser the app's host shell. It shares no state with the app: the app calls it through these
 * objects, and it answers by calling what the page has on the window.
 */
export function installBrowserHost(): void {
  ensureStorage();
  readAddress();
  keepLogOverReload();
  followVisibility();
  followNetwork();
  followPermissions();
  followLocationPermission();
  // A notice that outlives the page can't open anything when it is clicked.
  window.addEventListener('pagehide', notices.purgeNotifications);
  Object.assign(globalThis, {
    Quendar: quendar,
    QdToolbar: toolbar,
    QdProgress: progress,
    QdSendFiles: sendFiles,
    zamPlugin: nativePlugin,
    BROWSER_PLUGIN: browserPlugin,
  });
}
