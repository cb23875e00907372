import { html, nothing } from 'lit/html.js';
import { QuickLaunch } from '../../widgets/quick-launch.ts';
import { chatMessageIsLink } from '../../chat/texts.ts';
import { addClass, ce } from '../../core/dom/elements.ts';
import { handleClick, handleEvent } from '../../core/dom/events.ts';
import { draw } from '../../core/draw.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { reportException } from '../../core/namespace.ts';
import { appendEmoticonText } from '../../core/text/chat-text.ts';
import { shortText } from '../../core/text/long-text.ts';
import { timeString } from '../../core/text/times.ts';
import { openUrl } from '../../core/text/addresses.ts';
import { copyText, getSelectionText } from '../../core/dom/page.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { CustomContextMenu, type ContextAction } from '../../widgets/menus/context-menu.ts';
import { showToast } from '../../widgets/dialogs/ok-dialogs.ts';
import { icon } from '../../widgets/icon.ts';
import { showInitials, showPicture } from '../containers/picture.ts';
import { imageBlock } from '../person/image-block.ts';
import type { ItemOptions } from '../records.ts';
import type { ChatMessageContent } from './chat-message-content.ts';

/** In pixels: the sender's picture with its margins. */
const PICTURE_W = 52;

/** Who wrote, and when. */
export const messageHead = (name: string, date: Date) =>
  html`<div class="message-head">
    <span class="message-sender">${shortText(name)}</span>
    <time class="numbers">${timeString(date)}</time>
  </div>`;

/** One message, with its sender. */
export class ChatMessageContainer {
  readonly contentObject: ChatMessageContent;
  /** Runs when the message has left the page, as its text was sent anew. */
  onRemoved: (() => void) | undefined;

  private readonly incoming: boolean;
  private readonly text = ce('div', 'bubble-text selectable-text');
  private cont!: HTMLElement;
  private picture!: imageBlock;
  private quicklaunch: QuickLaunch | undefined;
  private contextMenu: CustomContextMenu | undefined;
  private isResending = false;

  constructor(content: ChatMessageContent, { incoming = false }: ItemOptions = {}) {
    this.contentObject = content;
    this.incoming = incoming;
  }

  createUI(element: HTMLElement): void {
    this.cont = element;
    addClass(element, `message-row ${this.incoming ? 'incoming vorlpresence' : 'outgoing'}`);
    this.appendChatMessage();
    this.draw();
    this.picture = new imageBlock(element.querySelector('.bubble-picture')!);
    this.showSender();
    this.setUpEventHandlers();
  }

  /** Shows the message's state. Only "DELIVERED" and "FAILED" have marks. */
  setStatus(state: string): void {
    this.contentObject.item._deliveryStatus = state;
    this.draw();
  }

  /** Draws the sender's name and picture. Called again when the directory has come to know them. */
  showSender(): void {
    this.contentObject.findSender();
    this.draw();
    showInitials(this.picture, this.contentObject);
    if (this.contentObject.person) showPicture(this.picture, this.contentObject).catch(reportException);
  }

  private draw(): void {
    const { contentObject: content, incoming } = this;
    const state = incoming ? undefined : content.item._deliveryStatus;
    const delivered = html`<span class=${icon('check')} role="img" aria-label=${Locale.S.Delivered}></span>`;
    draw(
      this.cont,
      html`<div class="bubble-picture" aria-hidden="true"></div>
        ${messageHead(content.getSenderName(), content.date)}
        <div class="bubble-line">
          <div class="bubble">${this.text}</div>
          ${state === 'DELIVERED' ? delivered : nothing}
        </div>
        ${state === 'FAILED' ? this.resendButton() : nothing}`,
    );
  }

  private resendButton(): unknown {
    return html`<button
      type="button"
      class="bubble-resend"
      ?disabled=${this.isResending}
      @click=${() => this.resendMessage()}
    >
      <span class=${icon('error')}></span>${Locale.S.Resend}
    </button>`;
  }

  private appendChatMessage(): void {
    const { item } = this.contentObject;
    const words = this.contentObject.getTypedText();
    this.text.dir = 'auto';
    if (!chatMessageIsLink(item)) return appendEmoticonText(words, this.text, true);
    const link = ce('button', 'chat-www-link', '', this.text);
    link.textContent = words;
    handleClick(link, () => openUrl(String(item.url)));
  }

  async resendMessage(): Promise<void> {
    this.isResending = true;
    this.draw();
    try {
      await this.contentObject.resendChatMessage();
      this.cont.remove();
      this.onRemoved?.();
    } catch (error) {
      LOG.w('ChatMessageContainer', `The message was not sent again: ${error}`);
      showToast(Locale.S.ChatSendError, Locale.S.ChatError);
      this.isResending = false;
      this.draw();
    }
  }

  private setUpEventHandlers(): void {
    const { cont, contentObject: content } = this;
    const picture = this.incoming ? this.picture.container : undefined;
    handleEvent(cont, 'vorlpresence', () => this.quicklaunch?.update());
    handleEvent(picture, 'hold', () => this.showQuickLaunch());
    if (!METRICS.STATIC_LAYOUT) {
      // On phones, a long press selects words, and opens no menu.
      for (const name of ['contextmenu', 'hold']) handleEvent(cont, name, (event) => event.stopPropagation());
      return;
    }
    handleEvent(picture, 'pointerenter', () => this.showQuickLaunch());
    handleEvent(picture, 'contextmenu', (event) =>
      this.showMenu(event, content.getCommunicationActionFunctions(), content.getContextualActionFunctions()),
    );
    handleEvent(this.text.closest('.bubble'), 'contextmenu', (event) =>
      this.showMenu(event, this.textActions()),
    );
  }

  private textActions(): ContextAction[] {
    // Opening the menu may take the selection away.
    const selected = getSelectionText();
    return [
      { label: Locale.S.Copy, disabled: !selected, fn: () => copyText(selected) },
      { label: Locale.S.DavavaMeetSelectAll, fn: () => getSelection()?.selectAllChildren(this.text) },
    ];
  }

  private showMenu(event: MouseEvent, upper: ContextAction[] | null, lower?: ContextAction[] | null): void {
    event.preventDefault();
    event.stopPropagation();
    this.contextMenu ??= new CustomContextMenu();
    this.contextMenu.setUpContextMenu(upper ?? [], lower ?? []);
    this.contextMenu.show(event);
  }

  private showQuickLaunch(): void {
    const buttons = this.contentObject.getQuicklaunchMenuOptions()?.filter((option) => option !== null);
    if (this.quicklaunch || !buttons?.length) return;
    this.quicklaunch = new QuickLaunch(this.cont, this.cont, buttons, {
      listType: 'shortcut',
      contact: this.contentObject,
      overlayPos: { top: 0, left: PICTURE_W + METRICS.general.quickLaunchBtnSpacing },
      onClose: () => (this.quicklaunch = undefined),
    });
  }
}
