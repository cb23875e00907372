import { forgetCrossing } from './geofences.ts';
import { activeNotices, askForNotices } from './notices.ts';

/** What only a browser offers the app. It is on the window as `BROWSER_PLUGIN`. */
export const browserPlugin = {
  /** The open notices by their keys: type, "-" and the app's own id. */
  get active_notifications(): Readonly<Record<string, Notification>> {
    return activeNotices();
  },

  /**
   * Asks for the permission early. If the browser asked only when the first notice is due, the user would miss
   * that one.
   */
  askForNotices,

  /** Call this when the user has chosen a status: a place that they reached before must no longer change it. */
  forgetCrossing,

  /** Shows the count of new items in the tab's title, and on the icon of an installed page. */
  manageBadges(count: number): void {
    const title = document.title.replace(/^\(\d+\) /, '');
    document.title = count > 0 ? `(${count}) ${title}` : title;
    // Fails if the page isn't installed.
    (navigator as Partial<Navigator>).setAppBadge?.(count).catch(() => {});
  },
};
