import { html, nothing } from 'lit';
import { focusedField } from '../../helpers/focused-field.ts';
import { isLocal, sendOf, timeOf, type Message } from '../../records/message.ts';
import { services } from '../../services/index.ts';
import { log } from '../../services/log.ts';
import { withRetries } from '../../services/retry.ts';
import { t } from '../../services/texts.ts';
import { insertContent } from '../../ui-kit/mentions/caret.ts';
import { outgoingText } from '../../ui-kit/mentions/content.ts';
import { pastedText } from '../../ui-kit/mentions/pasted-text.ts';
import { icon } from '../../ui-kit/svg.ts';
import type { ChatItem } from '../chat-item.ts';
import { richText } from '../content/rich-text.ts';
import type { ItemView } from '../view.ts';
import { attachEditTools, type EditTools } from './edit-tools.ts';
import { editableText, editedBody, limitOf } from './edited-body.ts';
import { isComposing } from '../../../../app/core/input/composing.ts';

/** A view has one open editor at most. */
const openEditors = new WeakMap<ItemView, Editor>();

const keyOf = (item: Message) => (isLocal(item) ? sendOf(item) : item.messageId);

interface Session {
  view: ItemView;
  box: HTMLElement;
  tools: EditTools;
  ended: AbortController;
}

/** Edits an own text or reply in its place. */
export class Editor {
  /** The words that are being saved. They show in place of the record's meanwhile. */
  saving: string | undefined;
  /** Words that couldn't be saved, until the editor opens with them. */
  #refused: string | undefined;
  #owner: ChatItem;
  #session: Session | undefined;
  #lastSave: AbortController | undefined;

  constructor(owner: ChatItem) {
    this.#owner = owner;
  }

  get isOpen(): boolean {
    return Boolean(this.#session);
  }

  get #text(): string {
    // The browser keeps an empty last line open with one more break.
    return this.#session ? outgoingText(this.#session.box).replace(/\n$/, '') : '';
  }

  /** Opens the editor. If another message of the view is being edited, that one gets the caret, and nothing opens. */
  async open(text = this.saving ?? this.#refused ?? editableText(this.#owner.item)): Promise<void> {
    const { view } = this.#owner;
    if (!view) return;
    const editor = openEditors.get(view) ?? this;
    if (!editor.isOpen) this.#begin(view, text);
    await editor.#owner.updateComplete;
    editor.#setCaretToEnd();
  }

  /** Opens again with the text that the user has left in it, and leaves the focus where they are writing now. */
  resume(): void {
    const { item, liveView: view } = this.#owner;
    if (view?.edit && [item.messageId, sendOf(item)].includes(view.edit.send))
      this.#begin(view, view.edit.text);
  }

  close(): void {
    if (this.#session) this.#session.view.edit = undefined;
    this.end();
  }

  /** Called when the message leaves the page. What is written in the editor stays with the conversation. */
  end(): void {
    if (!this.#session) return;
    const { view, ended } = this.#session;
    const hadFocus = this.#owner.matches(':focus-within');
    this.#session = undefined;
    openEditors.delete(view);
    ended.abort();
    this.#owner.detectChanges();
    if (hadFocus) view.focusComposer();
    // A mouse that already rests on the message raises no event that would open the bar.
    if (matchMedia('(hover: hover)').matches && this.#owner.matches(':hover')) this.#owner.options.open();
  }

  #begin(view: ItemView, text: string): void {
    const owner = this.#owner;
    this.#refused = undefined;
    // The box isn't part of a template: the browser edits it, and no redraw may touch what it holds.
    const box = document.createElement('div');
    Object.assign(box, { id: 'text-area', className: 'text-area edit-text-area', contentEditable: 'true' });
    Object.assign(box, {
      role: 'textbox',
      ariaMultiLine: 'true',
      ariaLabel: t('wz_chat.editMessage'),
      dir: 'auto',
      translate: false,
    });
    box.append(this.#contentFor(text));
    box.addEventListener('beforeinput', (event) => this.#keepLimit(event));
    box.addEventListener('paste', (event) => this.#paste(event));
    box.addEventListener('drop', (event) => event.preventDefault());
    const keep = () => (view.edit = { send: keyOf(owner.item), text: this.#text });
    box.addEventListener('input', () => {
      keep();
      owner.detectChanges();
    });

    const ended = new AbortController();
    const hasRoomFor = (length: number) => this.#hasRoomFor(length);
    const tools = attachEditTools(owner, { element: box, signal: ended.signal, hasRoomFor });
    this.#session = { view, box, tools, ended };
    openEditors.set(view, this);
    keep();
    owner.detectChanges();
  }

  #contentFor = (text: string): DocumentFragment =>
    richText({ text, isHtml: false }, { mentions: true, emojiPictures: this.#owner.hasEmojiPictures });

  #setCaretToEnd(): void {
    const box = this.#session?.box;
    if (!box) return;
    box.focus({ preventScroll: true });
    getSelection()?.collapse(box, box.childNodes.length);
    box.closest('.edit-area')?.scrollIntoView({ block: 'nearest' });
  }

  /** The most characters. A message that is longer already may keep its length, so that it can still be corrected. */
  get #limit(): number {
    const { item } = this.#owner;
    return Math.max(limitOf(item), editableText(item).length);
  }

  /**
   * The number of characters that fit. The selection counts as free, as it will be replaced; a mention counts as what
   * is sent, not as the name that shows.
   */
  get #room(): number {
    const selection = getSelection();
    const selected = selection?.rangeCount ? outgoingText(selection.getRangeAt(0).cloneContents()) : '';
    return this.#limit - this.#text.length + selected.length;
  }

  #hasRoomFor(length: number): boolean {
    if (length <= this.#room) return true;
    this.#owner.view?.showWarning(t('wz_chat.maximumTextInputCharacterLimitReached'));
    return false;
  }

  #keepLimit(event: InputEvent): void {
    const { inputType, data, isComposing } = event;
    // Bold and the like would not be sent.
    if (inputType.startsWith('format')) event.preventDefault();
    if (inputType.startsWith('insert') && !isComposing && !this.#hasRoomFor(data?.length ?? 1))
      event.preventDefault();
  }

  #paste(event: ClipboardEvent): void {
    event.preventDefault();
    const text = pastedText(event.clipboardData);
    const room = Math.max(0, this.#room);
    if (text.length > room) {
      log.info('chat-item.component.onPaste(): Max Input Characters exceeded');
      this.#owner.view?.showWarning(t('wz_chat.pasteExceedsTheMaximumTextInputCharacterLimit'));
    }
    const fitting = text.slice(0, room).replace(/\p{Surrogate}$/u, '');
    if (fitting) insertContent(this.#session!.box, this.#contentFor(fitting));
  }

  #press = (event: KeyboardEvent): void => {
    if (isComposing(event) || this.#session?.tools.takesKey(event)) return;
    const isPlainEnter =
      event.key === 'Enter' && !(event.shiftKey || event.ctrlKey || event.altKey || event.metaKey);
    const isSave = isPlainEnter && event.target === this.#session?.box;
    if (!isSave && event.key !== 'Escape') return;
    event.preventDefault();
    event.stopPropagation();
    if (isSave) void this.#save();
    else this.close();
  };

  async #save(): Promise<void> {
    const { item, settings, view } = this.#owner;
    if (settings.isOffline) return;
    const text = this.#text.trimEnd();
    const before = editableText(item);
    log.info('chat-item.component.saveEditMessage() text', text.length);
    // An input method can't be stopped while it composes.
    if (text.length > this.#limit)
      return view?.showWarning(t('wz_chat.maximumTextInputCharacterLimitReached'));

    this.close();
    if (!text) return this.#owner.deleteMessage();
    if (text !== before || this.saving !== undefined) return services.whileUnsent(this.#send(text));
    log.info(
      'chat-item.component.saveEditedMessage() same body, cancelling',
      item.conversationId,
      item.messageId,
    );
  }

  async #send(text: string): Promise<void> {
    const owner = this.#owner;
    const source = 'chat-item.component.saveEditedMessage()';
    log.info(source, owner.item.conversationId, owner.item.messageId);
    // The retries of an earlier save would overwrite this one.
    this.#lastSave?.abort();
    const { signal } = (this.#lastSave = new AbortController());
    this.saving = text;
    await services.outbox.settled(owner.item);
    if (signal.aborted) return;
    const { conversationId, messageId, modifiedOn } = owner.item;
    const body = { body: editedBody(owner.item, text) };
    try {
      const answer = await withRetries(
        `${source}: edit message ${conversationId} ${messageId}`,
        () => services.conversations.editMessage({ conversationId, messageId, body }),
        { retryOn404: !isLocal(owner.item), retryOnCut: true, signal },
      );
      // The service may just say that it is done, or when.
      this.#take({ modifiedOn, ...Object(answer), ...body });
    } catch (error) {
      if (signal.aborted) return;
      owner.report('wz_chat.errorSavingEditedMessage', `${source}: Error saving message`, error);
      this.#refused = text;
      if (!owner.isConnected) owner.view?.keepEdit(conversationId, { send: keyOf(owner.item), text });
      const mayOpen = owner.isConnected && !owner.isReadOnly && !openEditors.has(owner.view!);
      // If the user is writing something else by now, the focus stays there.
      if (mayOpen && focusedField()) this.#begin(owner.view!, text);
      else if (mayOpen) void this.open(text);
    }
    if (!signal.aborted) this.saving = undefined;
    owner.detectChanges();
  }

  /** Shows the new text as soon as it is saved: the announcement of the change may come much later. */
  #take({ body, modifiedOn }: Pick<Message, 'body' | 'modifiedOn'>): void {
    const { item } = this.#owner;
    if (item.body === body || timeOf(modifiedOn) < timeOf(item.modifiedOn)) return;
    Object.assign(item, { body, modifiedOn });
    delete item._embedded?.translations;
  }

  template() {
    if (!this.#session) return nothing;
    const { box, tools } = this.#session;
    return html`<div class="edit-area" @keydown=${this.#press}>
      ${tools.mentionList()}
      <div class="text-area-container">
        ${box}
        <div class="edit-text-area-buttons">${tools.emojiButton()}</div>
      </div>
      <div class="edit-buttons-area">
        <button
          type="button"
          class="chat-ulmet-app-button chat-cancel-button modal-button primary-grey"
          @click=${() => this.close()}
        >
          ${t('wz_chat.cancel')}
        </button>
        <button
          type="button"
          class="chat-ulmet-app-button chat-ok-button modal-button primary-blue"
          ?disabled=${this.#owner.settings.isOffline || !this.#text.trim()}
          @click=${() => this.#save()}
        >
          ${icon('icon-enter')} ${t('wz_chat.updateMessage')}
        </button>
      </div>
    </div>`;
  }
}
