import { createDiv } from '../../core/dom/elements.ts';
import { addSpinner } from '../../core/dom/spinners.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { nullFunc } from '../../core/namespace.ts';
import type { JSView, View } from '../../core/view/view.ts';
import { NOTIFICATIONS } from '../../device/notices/index.ts';
import { DAVAVA } from '../../meet/channels/index.ts';
import { isTelephonyOnlyMode } from '../../server/user/rights.ts';
import { drawEmptyPage } from '../parts/empty-page.ts';

/** The user's channels above the drawer of their categories, or why they can't be had. */
export function viewdavavahome(
  view: JSView,
  { preselectBinderId }: { preselectBinderId?: string } = {},
): void {
  const excuse = createDiv(view.container, 'channels-excuse');
  const lists = createDiv(view.container, 'channels-home');
  let list: View | undefined;
  let hasLists = false;
  let isExpired = false;
  let isWaiting = !isTelephonyOnlyMode() && !DAVAVA.isSyncSuccess();
  /** As a page of its own it is shown from the start. A tab is told when it is. */
  let isShown = view.parent?.name === 'main';

  const show = () => {
    if (isWaiting || view.viewRemoved) return;
    const reason = whyNot(isExpired);
    // The lists stay while a token is renewed: that takes a moment, and the user keeps their place.
    lists.hidden = reason !== '';
    excuse.hidden = !lists.hidden;
    if (reason) return drawEmptyPage(excuse, 'no-network', reason, '');
    if (hasLists) return;
    // Set first: the list's first request reports the token at once, and calls this again.
    hasLists = true;
    list = view.loadSubView(
      'davavachannels',
      { preselectBinderId, isShown },
      createDiv(lists, 'channels-area'),
    );
    view.loadSubView('davavacategories', {}, createDiv(lists, 'categories-area closed'));
    if (isShown) clearNotifications();
  };

  view.handleMessage((message) => {
    switch (message.name) {
      case 'expiredToken':
      case 'tokenReset':
        isExpired = message.name === 'expiredToken';
        return show();
      case DAVAVA.CHANGE_MESSAGE:
        return message.type === DAVAVA.ENABLED_STATE_CHANGE ? show() : undefined;
      case 'showHideTab':
        isShown = message.show;
        if (isShown) clearNotifications();
        for (const part of view.subViews) part.sendMessage(message);
        return;
      case 'categoriesOpen':
      case 'categoriesClose':
        return list?.sendMessage(message);
      case 'clearNotifications':
        return clearNotifications();
    }
  });

  if (!isWaiting) return show();
  lists.hidden = true;
  const spinner = addSpinner(excuse, true);
  void DAVAVA.startSync(false, true)
    .catch(nullFunc)
    .then(() => {
      isWaiting = false;
      spinner.remove();
      show();
    });
}

/** Why the channels can't be had; empty when they can. */
function whyNot(isExpired: boolean): string {
  const hasFailed = DAVAVA.isInitialised() && !DAVAVA.isSyncSuccess();
  if (isExpired || hasFailed || !DAVAVA.isEnabled()) return Locale.S.DavavaNotAvailable;
  return kivo.app.launchedWithoutInternet ? Locale.S.NoConnection : '';
}

function clearNotifications(): void {
  NOTIFICATIONS.clearChannelInvite();
  NOTIFICATIONS.clearMeetInvite();
}
