import { pause } from '../../../app/core/utils/waiting.ts';
import type { Component, Emit, Inputs } from '../../elements/bridge.ts';
import { follow } from '../helpers/follow.ts';
import { ScrollingService } from '../services/scrolling.ts';
import { DrawnComponent } from '../ui-kit/drawn-component.ts';
import { cardIdOf, type SuggestionEntry } from './entries.ts';
import { Feed } from './feed.ts';
import { layout } from './layout.ts';
import type { Kind } from './results.ts';

/** The properties of `ferrun-chat-suggestion`. Its one event is `goToChatMessage`, with the parent message's id. */
export const inputs = {
  locale: 'state',
  parentConversationId: 'state',
  findMessageInput: 'command',
} as const satisfies Inputs;

const guid = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i;

/** Milliseconds for a panel's answers to arrive, before it is brought into view. */
const openingTime = 1000;

/** The component behind `ferrun-chat-suggestion`. */
export class SuggestionList extends DrawnComponent implements Component {
  locale = 'en';
  feed: Feed | undefined;
  /** How many suggestions came while the user was elsewhere. */
  unReadMessages = 0;
  readonly scrolling = new ScrollingService();
  readonly emit: Emit;

  #parentId: unknown;
  #starting: Promise<void> | undefined;
  #finds = 0;

  constructor(host: HTMLElement, emit: Emit) {
    super(host);
    this.emit = emit;
  }

  get parentConversationId(): unknown {
    return this.#parentId;
  }

  /** Starts the feed at once, as a `find` in the same turn is meant for the new parent. */
  set parentConversationId(id: unknown) {
    this.#parentId = id;
    if (typeof id !== 'string' || !guid.test(id)) return;
    this.feed?.end();
    this.unReadMessages = 0;
    this.feed = new Feed(id, { changed: () => this.redraw(), arrives: () => this.#arrives() });
    this.scrolling.scrollToBottom();
    this.#starting = this.feed.start().then(() => this.redraw());
  }

  set findMessageInput(parentMessageId: unknown) {
    void this.#find(String(parentMessageId));
  }

  changed(): void {}

  override started(): void {
    const { scrolling, signal, host } = this;
    super.started();
    scrolling.setContainer(
      host.querySelector('.suggestions-scroll')!,
      host.querySelector('.suggestions-cards')!,
      signal,
    );
    follow(scrolling.scrolledUp$, signal, () => this.feed?.hasMore && this.feed.fetchOlder());
    follow(scrolling.scrolledDown$, signal, () => this.seeNews());
  }

  override draw(): void {
    super.draw();
    if (this.feed?.hasMore) requestAnimationFrame(() => this.#fillView());
  }

  moved(): void {
    this.scrolling.regain();
  }

  override destroyed(): void {
    super.destroyed();
    this.feed?.end();
  }

  protected layout(): unknown {
    return layout(this);
  }

  /** Removes the notice of new suggestions when the list is at its end, where they are seen. */
  seeNews(): void {
    if (this.unReadMessages && this.scrolling.isNearBottom()) this.dismissNews();
  }

  dismissNews(): void {
    this.unReadMessages = 0;
    this.redraw();
  }

  async onOpened(entry: SuggestionEntry, kind: Kind): Promise<void> {
    const feed = this.feed!;
    this.scrolling.stay();
    feed.update(entry, { [`${kind}Expanded`]: true });
    await pause(openingTime);
    const id = cardIdOf(entry);
    const pager = `${id}-${kind}Bottom`;
    if (feed.signal.aborted || !this.scrolling.elementOf(pager)) return;
    if (!this.#showsWhole(id) || !this.#showsWhole(pager)) this.scrolling.scrollToMessage(id);
  }

  #showsWhole(id: string): boolean {
    const view = this.scrolling.scrollingContainer!.getBoundingClientRect();
    const box = this.scrolling.elementOf(id)?.getBoundingClientRect();
    return Boolean(box && box.top >= view.top && box.bottom <= view.bottom);
  }

  /** Called before a suggestion is added, which doesn't move the list under the reader. */
  #arrives(): void {
    if (this.feed?.state === 'starting') return;
    const isSeen = this.host.matches(':focus-within') && this.scrolling.isNearBottom();
    if (!isSeen) this.unReadMessages++;
    this.scrolling.stay();
  }

  /** Fetches more while there is nothing to scroll, as when most of a page is archived: nothing else would ask. */
  #fillView(): void {
    const { feed } = this;
    if (feed?.hasMore && !feed.error && this.scrolling.isScrollFullHeight()) void feed.fetchOlder();
  }

  async #find(parentMessageId: string): Promise<void> {
    const { feed } = this;
    const find = ++this.#finds;
    if (feed?.state === 'listed') feed.clearError();
    await this.#starting;
    const entry = await feed?.find(parentMessageId);
    if (!entry || feed !== this.feed || find !== this.#finds) return;
    this.draw();
    // The cards draw themselves after the list.
    await pause(0);
    this.scrolling.scrollToMessage(cardIdOf(entry));
  }
}
