import { html, nothing } from 'lit';
import { formatDate, shortTime } from '../../helpers/dates.ts';
import type { Cite } from '../../records/message.ts';
import { services } from '../../services/index.ts';
import { t } from '../../services/texts.ts';
import type { ChatItem } from '../chat-item.ts';
import { drawnWords } from './words.ts';

/** The message that a reply cites, with the way to it. */
export function quote(item: ChatItem, cite: Cite) {
  const { liveView, settings } = item;
  const isMine = cite.createdBy === services.session.userId;
  const goTo = () =>
    liveView?.goToMessage({
      messageId: cite.messageId,
      forceSearch: false,
      errorMessage: t('wz_chat.couldNotFindOriginalMessageRepliedTo'),
    });
  return html`<app-quoted-message-card>
    <div class="quote-message ${isMine ? 'my-quote-message' : ''}" data-e2e="quote-message">
      <div class="quoted-border ${isMine ? 'my-quote-border' : ''}"></div>
      <div class="quoted-body ${isMine ? 'my-content' : ''}">
        <div class="quote-cite" dir="auto">
          <span class="text-content">${drawnWords({ text: cite.body, isHtml: false }, item.enrichment)}</span>
        </div>
        <div class="quote-info">
          <span class="quote-info-name">${item.getDisplayName(cite.createdBy)}</span>
          <span class="quote-date">${quoteDate(cite.createdOn, settings.dateTimeLocale)}</span>
          ${
            liveView
              ? html`<button
                  type="button"
                  class="quote-info-go button-remove-style"
                  data-e2e="quote-info-go"
                  @click=${goTo}
                >
                  ${t('wz_chat.viewConversation')}
                </button>`
              : nothing
          }
        </div>
      </div>
    </div>
  </app-quoted-message-card>`;
}

function quoteDate(createdOn: string | undefined, locale: string | undefined): string {
  const time = shortTime(createdOn, locale);
  const day = new Date(createdOn ?? NaN);
  if (!time || day.toDateString() === new Date().toDateString()) return time;
  return t('wz_chat.dateAtTime', { date: formatDate(day, 'monthAndDay', locale), time });
}
