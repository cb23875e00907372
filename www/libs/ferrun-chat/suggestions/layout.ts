import { html, nothing } from 'lit';
import { guard } from 'lit/directives/guard.js';
import { repeat } from 'lit/directives/repeat.js';
import { t, translations } from '../services/texts.ts';
import { iconButton } from '../ui-kit/icon-button.ts';
import { icon } from '../ui-kit/svg.ts';
import type { SuggestionEntry } from './entries.ts';
import type { Feed } from './feed.ts';
import './item.ts';
import type { Feedback, Sending } from './item.ts';
import type { SuggestionList } from './list.ts';
import { articleAddress, type Kind } from './results.ts';

const skeletonRows = 4;

export function layout(list: SuggestionList) {
  const { feed, locale } = list;
  const isLoading = !feed || feed.state === 'starting';
  const shown = isLoading ? [] : feed.entries.filter(({ archived }) => !archived);
  const isEmpty = feed?.state === 'listed' && !shown.length && !feed.hasMore;
  // Cards draw themselves again when the texts arrive, and when the language changes.
  const texts = t('ai_suggestions.articles') + translations.language;
  const cardOf = (entry: SuggestionEntry) =>
    guard([entry, locale, texts], () => card(list, feed!, entry, texts));
  return html`<div id="suggestions-main" tabindex="-1" @focusin=${() => list.seeNews()}>
    ${feed?.error ? errorBox(feed) : nothing}
    <div class="suggestions-body">
      ${list.unReadMessages && !isLoading ? newsBox(list) : nothing}
      <div
        class="suggestions-scroll"
        tabindex="0"
        role="region"
        aria-label=${t('wz_chat.suggestions')}
        aria-busy=${isLoading}
      >
        ${isLoading ? skeleton() : nothing}
        <div class="suggestions-cards">${repeat(shown, ({ messageId }) => messageId, cardOf)}</div>
        ${isEmpty ? html`<p class="suggestions-empty">${icon('suggestions')}${t('ai_suggestions.no_suggestions')}</p>` : nothing}
      </div>
      ${shown.length ? collapseBar(feed!) : nothing}
    </div>
  </div>`;
}

const errorBox = (feed: Feed) =>
  html`<div class="vx-notice failed" role="alert">
    <span>${t(feed.error)}</span>${iconButton(icon('icon-close-x'), 'wz_chat.close', () => feed.clearError())}
  </div>`;

function newsBox(list: SuggestionList) {
  const goThere = () => {
    list.scrolling.scrollToBottom();
    list.dismissNews();
  };
  return html`<div class="vx-notice suggestions-news" role="status">
    <button type="button" @click=${goThere}>
      ${icon('icon-arrow-dwn')}${t('ai_suggestions.new_messages', { total: list.unReadMessages })}
    </button>
    ${iconButton(icon('icon-close-x'), 'wz_chat.close', () => list.dismissNews())}
  </div>`;
}

const collapseBar = (feed: Feed) =>
  html`<div class="suggestions-collapse">
    ${iconButton(icon('collapse'), 'ai_suggestions.tooltips.collapse_all', () => feed.collapseAll())}
  </div>`;

const skeleton = () =>
  Array.from(
    { length: skeletonRows },
    () => html`<div class="suggestion-card suggestion-skeleton"><i></i><i></i><i></i></div>`,
  );

function card(list: SuggestionList, feed: Feed, entry: SuggestionEntry, texts: string) {
  return html`<chat-suggestion-item
    .item=${entry}
    .locale=${list.locale}
    .texts=${texts}
    @goTo=${() => list.emit('goToChatMessage', entry.body.parentMessageId)}
    @send=${({ detail }: CustomEvent<Sending>) => feed.send(messageOf(detail))}
    @feedback=${({ detail }: CustomEvent<Feedback>) => feed.sendFeedback(entry, detail.data, detail.answer)}
    @opened=${({ detail }: CustomEvent<Kind>) => list.onOpened(entry, detail)}
    @closed=${({ detail }: CustomEvent<Kind>) => feed.update(entry, { [`${detail}Expanded`]: false })}
    @loadSuggestionAttachment=${() => feed.loadResults(entry)}
    @archive=${() => feed.archive(entry)}
  ></chat-suggestion-item>`;
}

/** The message for what the agent sends. A snippet or an answer isn't cleaned here: whoever shows it does that. */
function messageOf({ action, data }: Sending) {
  if (action === 'sendArticle') return { body: articleAddress(data.uri) ?? data.uri };
  return { contentType: 'text/html', body: action === 'sendSnippet' ? data.snippet : data.answer };
}
