import { html, nothing } from 'lit';
import { guard } from 'lit/directives/guard.js';
import { shortText } from '../../../../app/core/text/long-text.ts';
import { unreadMessageDate } from '../../helpers/dates.ts';
import { isMobile } from '../../helpers/device.ts';
import { richText } from '../../message-item/content/rich-text.ts';
import type { Cite } from '../../records/message.ts';
import { t } from '../../services/texts.ts';
import { iconButton } from '../../ui-kit/icon-button.ts';
import { icon } from '../../ui-kit/svg.ts';
import type { View } from '../state.ts';
import { hasEmojiPictures } from './field.ts';

/** The line that is being answered, above the text. */
export function quoteBar(view: View, quote: Cite) {
  const { composer, scrolling, services, dateTimeLocale } = view;
  const words = { text: shortText(quote.body), isHtml: false };
  const body = () => richText(words, { links: true, mentions: true, emojiPictures: hasEmojiPictures(view) });
  return html`<div class="composer-quote" role="group" aria-label=${t('wz_chat.reply')}>
    ${icon('action-reply')}
    <div @click=${() => scrolling.scrollToMessage(quote.messageId)}>
      <p class="composer-quote-sender">
        <b>${services.directory.getDisplayName(quote.createdBy)}</b>
        ${isMobile() ? nothing : unreadMessageDate(quote.createdOn, dateTimeLocale)}
      </p>
      <p dir="auto">${guard([quote], body)}</p>
    </div>
    ${iconButton(icon('close'), 'wz_chat.close', () => composer.setQuote(undefined))}
  </div>`;
}
