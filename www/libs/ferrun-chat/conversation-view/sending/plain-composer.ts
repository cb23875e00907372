import { html, nothing } from 'lit';
import { live } from 'lit/directives/live.js';
import { createRef, ref } from 'lit/directives/ref.js';
import type { Cite } from '../../records/message.ts';
import { t } from '../../services/texts.ts';
import { icon } from '../../ui-kit/svg.ts';
import { clearFirstUnread } from '../live/reading.ts';
import { typingNotifier } from '../live/typing.ts';
import type { View } from '../state.ts';
import type { Composer } from './composer.ts';
import { editLastOwnMessage } from './edit-last.ts';
import { sendTypedMessage } from './send.ts';

/** A text field with the cited message above it: Enter sends, Shift+Enter begins a new line. */
export class PlainComposer implements Composer {
  text = '';
  quote: Cite | undefined;
  #view: View;
  #field = createRef<HTMLTextAreaElement>();
  #notifyTyping: () => void;

  constructor(view: View) {
    this.#view = view;
    this.#notifyTyping = typingNotifier(view);
  }

  append(text: string): void {
    this.text += text;
    this.#view.redraw();
  }

  setQuote(cite: Cite | undefined): void {
    this.quote = cite;
    this.#view.redraw();
    this.focus();
  }

  focus(caret?: 'start' | 'end'): void {
    const field = this.#field.value;
    const at = caret === 'start' ? 0 : this.text.length;
    field?.focus({ preventScroll: true });
    if (caret) field?.setSelectionRange(at, at);
  }

  clear(): void {
    this.text = '';
    this.quote = undefined;
    // The next key may come before the next frame.
    if (this.#field.value) this.#field.value.value = '';
    this.#view.redraw();
  }

  leave(): void {}

  enter(): void {
    this.clear();
  }

  draw() {
    const view = this.#view;
    const isDisabled = !view.id || (view.textAreaDisabled && !view.offlineSendingEnabled);
    return html`${this.quote ? this.#quotePane(this.quote) : nothing}
      <div class="plain-composer">
        <textarea
          rows="1"
          aria-label=${t('wz_chat.typeMessage')}
          placeholder=${t('wz_chat.typeMessage')}
          maxlength=${view.maxInputCharacters}
          spellcheck=${view.config?.disableSpellcheck ? 'false' : 'true'}
          ?disabled=${isDisabled}
          .value=${live(this.text)}
          @input=${this.#typed}
          @keydown=${this.#pressed}
          @click=${() => view.unread || clearFirstUnread(view)}
          ${ref(this.#field)}
        ></textarea>
        <button
          type="button"
          class="vx-icon-button"
          aria-label=${t('wz_chat.send')}
          ?disabled=${isDisabled || !this.text.trim()}
          @click=${() => this.#send()}
        >
          ${icon('send')}
        </button>
      </div>`;
  }

  #quotePane({ createdBy, body }: Cite) {
    return html`<div class="plain-quote">
      <p><b>${this.#view.services.directory.getDisplayName(createdBy)}</b> ${body}</p>
      <button
        type="button"
        class="vx-icon-button"
        aria-label=${t('wz_chat.close')}
        @click=${() => this.setQuote(undefined)}
      >
        ${icon('close')}
      </button>
    </div>`;
  }

  #typed = ({ target }: Event): void => {
    this.text = (target as HTMLTextAreaElement).value;
    this.#notifyTyping();
    this.#view.redraw();
  };

  #pressed = (event: KeyboardEvent): void => {
    if (event.key === 'ArrowUp' && !this.text) return editLastOwnMessage(this.#view, event);
    if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
    event.preventDefault();
    this.#send();
  };

  #send(): void {
    void sendTypedMessage(this.#view);
    this.focus();
  }
}
