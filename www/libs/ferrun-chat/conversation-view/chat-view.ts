import { render } from 'lit';
import { onNewDay } from '../../../app/core/view/new-day.ts';
import type { Changes, Component, Emit } from '../../elements/bridge.ts';
import { NextFrame } from '../helpers/frame.ts';
import type { ChatItem } from '../message-item/chat-item.ts';
import type { ItemSettings, ItemView } from '../message-item/view.ts';
import type { Message } from '../records/message.ts';
import type { Services } from '../services/index.ts';
import { log } from '../services/log.ts';
import { currentlyPlaying$ } from '../services/playing.ts';
import { translations, version } from '../services/texts.ts';
import { themeService } from '../services/theme.ts';
import { showTooltips } from '../ui-kit/tooltip.ts';
import { commands } from './commands.ts';
import { Composer } from './composer/composer.ts';
import { dismissKeyboardBySwipe, followPageKeys } from './composer/keys.ts';
import { applyConfig } from './config.ts';
import { acceptDrops } from './files/drop.ts';
import { findAttachment, showFileFullScreen } from './files/find.ts';
import { followAttachments } from './files/uploading.ts';
import { itemSettingsOf, itemViewOf } from './item-view.ts';
import { layout } from './layout/layout.ts';
import { followConversationId, followMaking, reloadConversation } from './list/load.ts';
import { setupScrolling } from './list/page.ts';
import { Throttle } from './live/throttle.ts';
import { applyChanges, followChanges } from './live/live.ts';
import { endNews, hasFocus, markReadIfSeen } from './live/reading.ts';
import { followConnection, resubscribeChatSubscriptions } from './live/resync.ts';
import { mapLocale } from './locale.ts';
import { followOutbox } from './sending/send.ts';
import { View } from './state.ts';

/** The component behind `ferrun-chat`: its life, and its drawing. */
export class ChatView extends View implements Component {
  readonly composer: Composer = new Composer(this);
  readonly resync = new Throttle(30_000, () => void resubscribeChatSubscriptions(this), this.signal);
  readonly pushReload = new Throttle(15_000, () => reloadConversation(this), this.signal);
  readonly findAttachment = (attachmentId: string) => findAttachment(this, attachmentId);
  /** Ends recordings. For a host that needs the microphone or the camera itself. */
  readonly endCaptures = () => this.composer.endCaptures();
  readonly pausePlaying = () => currentlyPlaying$.next(undefined);
  /** Stores the text in the composer. For a host that may end at any moment. */
  readonly saveTextInput = () => this.composer.save();
  /** What would be lost by a logout. For a host that asks the user first. */
  readonly unsent = async () => {
    const { count, isMoving } = await this.services.unsent();
    return { count: count + this.composer.heldCount, isMoving };
  };
  /** Whether a reload would lose files, or end their upload. */
  readonly holdsFiles = () => {
    const { outbox, uploads } = this.services;
    return this.composer.heldCount + uploads.countWithout([]) > 0 || outbox.holdsFiles;
  };
  readonly dropUnsent = () => this.services.outbox.close();
  readonly conversationMade = (newId: string, conversationId: string) =>
    this.services.conversations.made$.next({ newId, conversationId });
  readonly endNews = () => endNews(this);
  /** For a host that notices that the element may have come back into sight. */
  readonly markReadIfSeen = () => void (hasFocus(this) && markReadIfSeen(this));
  readonly showFileFullScreen = (attachmentId: string, type: string) =>
    showFileFullScreen(this, attachmentId, type);
  #host: HTMLElement;
  #itemView: ItemView = itemViewOf(this);
  #settings: ItemSettings = {};
  #touched = new Map<Message, 'parse' | 'draw'>();
  #frame = new NextFrame(() => {
    applyChanges(this);
    this.draw();
  });

  constructor(host: HTMLElement, emit: Emit, services: Services) {
    super(emit, services);
    this.#host = host;
    this.follow(log.infoSubject$, 'info', (record) => this.emit('onInfoLog', record));
    this.follow(log.errorSubject$, 'error', (record) => this.emit('onErrorLog', record));
    for (const [name, run] of Object.entries(commands)) {
      const set = (value: unknown) => {
        log.info(`chat.component.${name}()`);
        // A command is meant for the conversation that the host has named last, also in this very turn.
        followConversationId(this);
        run(this, value);
      };
      Object.defineProperty(this, name, { set });
    }
  }

  changed(changes: Changes): void {
    if (changes.has('config')) applyConfig(this);
    if (changes.has('locale')) this.#setLocale();
    if (changes.has('makeConversation')) this.services.conversations.make = this.makeConversation;
    if (typeof this.hostOffline === 'boolean') this.services.hub.setHostOffline(this.hostOffline);
    followConversationId(this);
  }

  started(): void {
    const { hub, session } = this.services;
    log.info('chat.component.ngOnInit()', this.id);
    log.info('chat.component.initialize(): Chat component version', version);
    if (session.userId && this.reloadUser) {
      hub.initialize();
      void session.getClaims();
    }
    session.revive();

    const theme = this.theme === 'dark' ? 'dark' : 'light';
    themeService.setTheme(theme);
    if (this.customTheme) themeService.updateTheme(theme, this.customTheme);
    translations.onChange(() => this.#textsChanged(), this.signal);
    void translations.use();

    this.draw();
    const root = this.#find('.chat-main');
    themeService.apply(root, this.signal);
    showTooltips(root, this.signal);
    setupScrolling(this, this.#find('.maincontent'), this.#find('.chat-log'));
    followPageKeys(this, root);
    dismissKeyboardBySwipe(root, this.composer.field.element);
    acceptDrops(this, root);
    followAttachments(this);
    followOutbox(this);
    followMaking(this);
    followChanges(this);
    followConnection(this);
    // The dates change at midnight, when nothing else may have the list drawn.
    onNewDay(() => this.messages.forEach((message) => this.touch(message)), this.signal);
  }

  moved(): void {
    this.scrolling.regain();
    this.chatFocused = this.#host.contains(document.activeElement);
  }

  destroyed(): void {
    log.info('chat.component.ngOnDestroy()', this.id);
    this.composer.leave(this.id);
    this.#frame.cancel();
    this.paging.end();
    this.load.abort();
    this.life.abort();
    if (!this.reloadUser) return;
    this.services.hub.reset();
    this.services.session.reset();
  }

  redraw(): void {
    if (!this.signal.aborted) this.#frame.request();
  }

  touch(message: Message | undefined, how: 'parse' | 'draw' = 'draw'): void {
    if (message && this.#touched.get(message) !== 'parse') this.#touched.set(message, how);
    this.redraw();
  }

  draw(): void {
    if (this.signal.aborted) return;
    this.#frame.cancel();
    this.scrolling.keepPlaces();
    this.#settings = itemSettingsOf(this, this.#settings);
    render(layout(this, this.#itemView, this.#settings), this.#host);
    this.#updateItems();
    this.composer.focusOnEntry();
    if (this.changes.length && !this.paging.isBusy) this.redraw();
  }

  /** Has items read their records again: these change in place, which the items can't see. */
  #updateItems(): void {
    if (!this.#touched.size) return;
    const touched = this.#touched;
    this.#touched = new Map();
    // The list's entries are in the order of the messages. A search for the items would visit every element of
    // thousands.
    const { children } = this.#find('.chat-log');
    for (const [at, message] of this.messages.entries()) {
      const how = touched.get(message);
      if (!how) continue;
      const item = children[at]!.lastElementChild as ChatItem;
      if (how === 'parse') item.parseMessage();
      else item.detectChanges();
    }
  }

  #setLocale(): void {
    const { language, dateLocale } = mapLocale(this.locale || 'en');
    this.locale = language;
    if (this.config?.ignoreLocale) return;
    this.dateTimeLocale = dateLocale;
    void translations.use(language);
  }

  #textsChanged(): void {
    this.#settings = {};
    for (const message of this.messages) this.touch(message, 'parse');
    this.#host.querySelector('vx-header')?.requestUpdate();
    this.redraw();
  }

  #find(selector: string): HTMLElement {
    return this.#host.querySelector(selector)!;
  }
}
