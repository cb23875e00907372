import { build } from '../../core/build.ts';
import { Locale } from '../../core/locale.ts';
import { msSince } from '../../core/utils/waiting.ts';
import { autoDismissToast } from '../../widgets/notices/notices.ts';

/** In ms. Phones lose and find their network all day. */
const NOTICE = 3000;
const PAUSE_ON_PHONES = 5 * 60_000;

let shownAt = -Infinity;

/** Says that the cloud is back and conversations may still miss something, on the pages where they are looked at. */
export function showChatUpdateOnNetwork(page: string): void {
  if (!['chat', 'notifications', 'shortcuts'].includes(page)) return;
  // A notice that still shows says it all.
  const pause = build.android || build.ios ? PAUSE_ON_PHONES : NOTICE;
  if (msSince(shownAt) < pause) return;
  shownAt = Date.now();
  autoDismissToast(Locale.S.WaitForChatRefreshAfterNetworkReconnect, NOTICE);
}
