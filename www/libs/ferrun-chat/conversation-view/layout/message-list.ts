import { html, nothing } from 'lit';
import { guard } from 'lit/directives/guard.js';
import { keyed } from 'lit/directives/keyed.js';
import { repeat } from 'lit/directives/repeat.js';
import { chatDate } from '../../helpers/dates.ts';
import '../../message-item/chat-item.ts';
import type { ItemSettings, ItemView } from '../../message-item/view.ts';
import type { Message } from '../../records/message.ts';
import { t } from '../../services/texts.ts';
import { icon } from '../../ui-kit/svg.ts';
import { isContinuationMessage } from '../list/merge.ts';
import type { View } from '../state.ts';

export function messageList(view: View, itemView: ItemView, settings: ItemSettings) {
  const { messages, paging } = view;
  const isSearch = paging.mode === 'search';
  // Part of the key, as "Today" turns into "Yesterday" at midnight.
  const today = new Date().getDate();

  const entry = (message: Message, at: number) => {
    const isContinuation = !isSearch && isContinuationMessage(messages, at);
    const isSpaced = !isContinuation && !message.wzCompChat_hidden;
    const { messageId, wzCompChat_firstUnread, wzCompChat_isStartOfDay, wzCompChat_hidden } = message;
    return guard(
      [
        messageId,
        isContinuation,
        wzCompChat_firstUnread,
        wzCompChat_isStartOfDay,
        wzCompChat_hidden,
        settings,
        today,
      ],
      () =>
        html`<div class="chat-entry">
          ${separator(message, view.dateTimeLocale)}${isSpaced ? html`<div class="chat-group-spacer"></div>` : nothing}
          <chat-item
            id=${messageId}
            .item=${message}
            .isContinuation=${isContinuation}
            .settings=${settings}
            .view=${itemView}
          ></chat-item>
        </div>`,
    );
  };

  // A record is its row's key: its id changes when it is sent, and tags and ids of notices can stand twice.
  // `repeat` leaves a marker behind for each row that goes: they all go with the conversation.
  const rows = keyed(
    view.id,
    repeat(messages, (message) => message, entry),
  );
  const isEmptySearch =
    isSearch && !messages.length && !view.contentLoading && !view.error && !view.isOffline;
  return html`<div class="maincontent" tabindex="0" ?inert=${view.isCovered}>
      <div
        class="chat-log"
        role="log"
        aria-label=${t('wz_chat.messages')}
        aria-live=${view.isQuiet ? 'off' : 'polite'}
      >
        ${rows}
      </div>
    </div>
    ${isEmptySearch ? html`<p class="chat-no-results" role="status">${icon('search')}${t('wz_chat.noResultsFound')}</p>` : nothing}`;
}

/** The divider above a message. The one for the first unread message replaces the day's. */
function separator(message: Message, locale: string) {
  const date = () => chatDate(message.createdOn, locale);
  if (message.wzCompChat_firstUnread) {
    return html`<p class="chat-separator unread">
      <span><b>${t('wz_chat.newMessages')}</b> ${date()}</span>
    </p>`;
  }
  const isShown = message.wzCompChat_isStartOfDay && !message.wzCompChat_hidden;
  return isShown ? html`<p class="chat-separator"><span>${date()}</span></p>` : nothing;
}
