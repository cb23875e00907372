import { forgetCrossing } from './geofences.ts';
import { activeNotices, askForNotices } from './notices.ts';

/** What only a browser offers the app. It stands on the window as `BROWSER_PLUGIN`. */
export const browserPlugin = {
  /** The notices that stand, each under its type, "-" and the app's own id. */
  get active_notifications(): Readonly<Record<string, Notification>> {
    return activeNotices();
  },

  /** Asked only when the first notice is due, the user would never see that one. */
  askForNotices,

  /** The user has chosen a status. A place that they reached before doesn't change it any more. */
  forgetCrossing,

  /** Shows how much is new on the tab, and on the icon of an installed page. */
  manageBadges(count: number): void {
    const title = document.title.replace(/^\(\d+\) /, '');
    document.title = count > 0 ? `(${count}) ${title}` : title;
    // Refused for a page that isn't installed.
    (navigator as Partial<Navigator>).setAppBadge?.(count).catch(() => {});
  },
};
