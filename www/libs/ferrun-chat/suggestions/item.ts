import { clamp } from 'es-toolkit';
import { html, nothing, render } from 'lit';
import { BaseElement, define } from '../../elements/base.ts';
import { isRepeated } from '../cards/directives.ts';
import { chatDate, shortTime } from '../helpers/dates.ts';
import { markup } from '../message-item/content/markup.ts';
import { t, translations } from '../services/texts.ts';
import { Dropdown } from '../ui-kit/dropdown.ts';
import { iconButton } from '../ui-kit/icon-button.ts';
import { icon } from '../ui-kit/svg.ts';
import { cardIdOf, type SuggestionEntry } from './entries.ts';
import type { CorrectnessLevel } from './gateway.ts';
import {
  articleAddress,
  type Answer,
  type ArticleAnswer,
  type FaqAnswer,
  type Kind,
  type SuggestionMetadata,
} from './results.ts';

export type Sending =
  | { action: 'sendArticle'; data: ArticleAnswer }
  | { action: 'sendSnippet'; data: { snippet: string; article: ArticleAnswer } }
  | { action: 'sendFaq'; data: FaqAnswer };

export interface Feedback {
  answer: CorrectnessLevel;
  data: Answer;
}

const titleKeys = { article: 'ai_suggestions.articles', faq: 'ai_suggestions.frequently_asked' };

const levels: [CorrectnessLevel, sign: string, textKey: string][] = [
  ['FULLY_CORRECT', '✓', 'ai_suggestions.correct'],
  ['PARTIALLY_CORRECT', '?', 'ai_suggestions.partially'],
  ['NOT_CORRECT', 'X', 'ai_suggestions.wrong'],
];

const badge = (isRecommended: boolean) =>
  isRecommended ? html`<span class="suggestion-badge">${t('ai_suggestions.recommended')}</span>` : nothing;

/** One suggestion's card. It makes no request: it tells the list of each wish. */
class SuggestionItem extends BaseElement {
  static override properties = {
    item: { attribute: false },
    locale: {},
    texts: {},
    selected: { state: true },
  };

  declare item: SuggestionEntry;
  declare locale: string;
  /** Changes when the library's texts do. */
  declare texts: string;
  /** The answer that each panel shows. */
  declare private selected: Record<Kind, number>;
  #feedback: Dropdown | undefined;

  constructor() {
    super();
    this.selected = { article: 0, faq: 0 };
    this.addEventListener('keydown', (event) => this.#feedback?.takesKey(event));
  }

  /** Archives the suggestion. Only hosts call this: the card has no control for it. */
  archiveSuggestion(): void {
    this.emit('archive');
  }

  protected override gone(): void {
    this.#feedback?.close();
  }

  protected override render() {
    const { item } = this;
    const isToday = new Date(item.createdOn).toDateString() === new Date().toDateString();
    const dayLine = () =>
      html`<p class="suggestion-day ${isToday ? 'today' : ''}">
        ${chatDate(item.createdOn, this.locale || 'en')}
      </p>`;
    return html`${item.isStartOfDay ? dayLine() : nothing}
      <article class="suggestion-card">
        <header id=${cardIdOf(item)}>
          ${iconButton(icon('Go-to'), 'ai_suggestions.tooltips.go_to_message', () => this.emit('goTo'))}
          <time datetime=${item.createdOn}>${shortTime(item.createdOn, translations.language)}</time>
        </header>
        <div class="suggestion-text">${markup(item.body.content)}</div>
        ${item.body.suggestionMetaData.map((panel) => this.#panel(panel))}
      </article>`;
  }

  #panel({ type: kind, total, recommended }: SuggestionMetadata['suggestionMetaData'][number]) {
    const isOpen = this.item[`${kind}Expanded`];
    return html`<section class="suggestion-panel ${kind}">
      <button
        type="button"
        aria-expanded=${isOpen}
        @click=${() => (isOpen ? this.emit('closed', kind) : this.#open(kind))}
      >
        <span class="suggestion-total">${total}</span
        >${t(titleKeys[kind])}${badge(recommended)}${icon('chevron-down-cx')}
      </button>
      ${isOpen ? this.#answers(kind) : nothing}
    </section>`;
  }

  /** Opens a panel. Both are filled by one download, which is repeated if it brought nothing. */
  #open(kind: Kind): void {
    const { results } = this.item;
    const hasAnswers = typeof results === 'object' && results.article.length + results.faq.length > 0;
    if (results !== 'loading' && !hasAnswers) this.emit('loadSuggestionAttachment');
    this.emit('opened', kind);
  }

  #answers(kind: Kind) {
    const { results = 'loading' } = this.item;
    if (results === 'loading')
      return html`<div class="suggestion-answer suggestion-skeleton" aria-busy="true">
        <i></i><i></i><i></i>
      </div>`;
    if (results === 'failed')
      return html`<p class="suggestion-none">${t('ai_suggestions.errors.failed_to_load')}</p>`;
    const answer = results[kind][this.selected[kind]];
    if (!answer) return html`<p class="suggestion-none">${t('ai_suggestions.no_answers')}</p>`;
    return html`${'uri' in answer ? this.#article(answer) : this.#faq(answer)}${this.#pager(kind, results[kind].length)}`;
  }

  #article(article: ArticleAnswer) {
    const address = articleAddress(article.uri);
    const snippet = (text: string) =>
      html`<div class="suggestion-text">${markup(text)}</div>
        ${this.#sendButton('ai_suggestions.send_snippet', { action: 'sendSnippet', data: { snippet: text, article } })}`;
    const links = () => [
      iconButton(
        icon('send-article'),
        'ai_suggestions.send_article',
        this.#sender({ action: 'sendArticle', data: article }),
      ),
      iconButton(icon('open-article'), 'ai_suggestions.open_article', () =>
        window.open(address, '_blank', 'noopener,noreferrer'),
      ),
    ];
    return html`<div class="suggestion-answer">
        ${badge(article.recommended)}
        <h4>${markup(article.title)}</h4>
        ${article.snippetsList.map(snippet)}
      </div>
      <div class="suggestion-tools">${address ? links() : nothing}${this.#feedbackButton(article)}</div>`;
  }

  #faq(faq: FaqAnswer) {
    return html`<div class="suggestion-answer">
        ${badge(faq.recommended)}
        <div class="suggestion-text">${markup(faq.answer)}</div>
      </div>
      <div class="suggestion-tools">
        ${this.#sendButton('ai_suggestions.send_answer', { action: 'sendFaq', data: faq })}${this.#feedbackButton(faq)}
      </div>`;
  }

  #sender(sending: Sending) {
    return (click: MouseEvent) => isRepeated(click) || this.emit('send', sending);
  }

  #sendButton(textKey: string, sending: Sending) {
    const press = this.#sender(sending);
    return html`<button type="button" class="chat-ulmet-app-button primary-grey" @click=${press}>
      ${t(textKey)}
    </button>`;
  }

  #pager(kind: Kind, total: number) {
    const current = this.selected[kind];
    const button = (signs: string, name: string, wanted: number) => {
      const index = clamp(wanted, 0, total - 1);
      const show = () => {
        this.selected = { ...this.selected, [kind]: index };
        this.querySelector(`.${kind} .suggestion-answer`)?.scrollTo(0, 0);
      };
      return iconButton(signs, `ai_suggestions.${name}`, show, { isIdle: index === current });
    };
    return html`<div class="suggestion-pager" id="${cardIdOf(this.item)}-${kind}Bottom">
      ${button('‹‹', 'first', 0)}${button('‹', 'previous', current - 1)}
      <span aria-live="polite">${t('ai_suggestions.of', { current: current + 1, total })}</span>
      ${button('›', 'next', current + 1)}${button('››', 'last', total - 1)}
    </div>`;
  }

  #feedbackButton(answer: Answer) {
    const ask = ({ currentTarget }: Event) => this.#askForFeedback(answer, currentTarget as HTMLElement);
    return html`<span class="suggestion-rate"
      >${iconButton(icon('feedback'), 'ai_suggestions.feedback', ask)}</span
    >`;
  }

  #askForFeedback(data: Answer, button: HTMLElement): void {
    const popUp = (this.#feedback ??= new Dropdown('suggestion-feedback', () => {}));
    const choice = ([answer, sign, textKey]: (typeof levels)[number]) => {
      const choose = () => {
        popUp.close();
        this.emit('feedback', { answer, data } satisfies Feedback);
      };
      return html`<button type="button" @click=${choose}>
        <span aria-hidden="true">${sign}&nbsp;</span>${t(textKey)}
      </button>`;
    };
    render(
      html`<b>${t('ai_suggestions.how_correct_answer')}</b>
        <p>${t('ai_suggestions.feedback_description')}</p>
        <div>${levels.map(choice)}</div>`,
      popUp.panel,
    );
    // The panel is placed right behind its button, where Tab leads next.
    if (!popUp.isOpen) button.after(popUp.panel);
    popUp.toggle(button);
  }
}

define('chat-suggestion-item', SuggestionItem);

declare global {
  interface HTMLElementTagNameMap {
    'chat-suggestion-item': SuggestionItem;
  }
}
