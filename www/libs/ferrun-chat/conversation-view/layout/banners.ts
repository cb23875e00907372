import { html, nothing } from 'lit';
import { unreadMessageDate } from '../../helpers/dates.ts';
import { log } from '../../services/log.ts';
import { t } from '../../services/texts.ts';
import { iconButton } from '../../ui-kit/icon-button.ts';
import type { IconName } from '../../ui-kit/icon-names.ts';
import { icon } from '../../ui-kit/svg.ts';
import { goToLatest } from '../list/search-and-jump.ts';
import { isNothingRead } from '../live/read-state.ts';
import { markRead } from '../live/reading.ts';
import { resubscribeChatSubscriptions } from '../live/resync.ts';
import type { View } from '../state.ts';

type Kind = 'error-permanent' | 'error-one-time' | 'disconnected' | 'offline' | 'info' | 'unread';

function banner(kind: Kind, picture: IconName, text: string, control: unknown = nothing) {
  const [role, live] = kind.startsWith('error') ? ['alert', 'assertive'] : ['status', 'polite'];
  return html`<div class="chat-banner ${kind}" role=${role} aria-live=${live}>
    ${icon(picture)}<span>${text}</span>${control}
  </div>`;
}

const closeButton = (textKey: string, close: () => void) => iconButton(icon('icon-close-x'), textKey, close);

export function banners(view: View) {
  const { config = {}, sdkError, isOffline, error, warning } = view;
  const { isDisconnected, subscriptionError$ } = view.services.hub;
  const problem = t('wz_chat.problemCommunicatingWithChat');
  const showsDisconnected = config?.showHostErrors || config?.showDisconnectedHostError;
  // An empty field shows by itself that the device is offline.
  const holdsText = view.composer.isWaiting && view.composer.field.text !== '';
  const showsOffline = config?.showHostErrors || config?.showOfflineHostError || holdsText;
  const close = view.hideCloseError ? nothing : closeButton('wz_chat.close', () => view.showError(''));
  const all = [
    !view.id &&
      !sdkError &&
      !config?.hideNoConversationIdError &&
      banner('info', 'info', t('wz_chat.noConversationId')),
    sdkError && banner('error-permanent', 'cross-error', `${t('wz_chat.failedToInitialize')} ${problem}`),
    subscriptionError$.value &&
      !sdkError &&
      !isDisconnected &&
      !isOffline &&
      banner('error-permanent', 'cross-error', problem, retryButton(view)),
    error && banner('error-one-time', 'cross-error', error, close),
    showsDisconnected &&
      isDisconnected &&
      !isOffline &&
      banner('disconnected', 'redial', t('wz_chat.tryingToConnect')),
    showsOffline &&
      isOffline &&
      banner('offline', 'no-network', t('wz_chat.deviceOfflineFunctionalityLimited')),
    view.noDbConversation && banner('offline', 'no-network', t('wz_chat.conversationNotCached')),
    !view.isCovered && unreadBanner(view),
    warning && banner('error-one-time', 'icon-caution', warning),
  ];
  return html`<div class="chat-banners">${all.map((shown) => shown || nothing)}</div>`;
}

function retryButton(view: View) {
  const retrySubscriptions = () => {
    log.info('chat.component.retrySubscriptions()');
    void resubscribeChatSubscriptions(view, { anew: true });
  };
  return html`<button type="button" class="chat-banner-action" @click=${retrySubscriptions}>
    ${t('wz_chat.retry')}
  </button>`;
}

function unreadBanner(view: View) {
  const { unread, lastReadMessageDate: lastRead } = view;
  if (!unread) return nothing;
  const since = lastRead && !isNothingRead(lastRead) ? lastRead : unread.first.createdOn;
  const text = t('wz_chat.unreadSince', {
    count: unread.count,
    date: unreadMessageDate(since, view.dateTimeLocale),
  });
  const goDown = () => {
    void goToLatest(view);
    view.scrolling.scrollToBottom();
    markRead(view);
  };
  return html`<div class="chat-banner unread" role="status">
    <button type="button" class="chat-banner-jump" @click=${goDown}>
      ${icon('icon-arrow-dwn')}<span>${text}</span>
    </button>
    ${closeButton('wz_chat.markAsRead', () => markRead(view))}
  </div>`;
}
