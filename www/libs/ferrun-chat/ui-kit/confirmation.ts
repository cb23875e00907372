import { html, nothing } from 'lit';
import { openModal } from './modal.ts';
import { icon } from './svg.ts';

interface Question {
  title: string;
  bodyText?: string;
  /** Shows what the question is about: a message, a file, a place. */
  preview?: unknown;
  okButtonText: string;
  cancelButtonText: string;
  /** Whether a yes sends something. Otherwise it destroys something, and the button looks so. */
  isSend?: boolean;
  signal?: AbortSignal | undefined;
}

/** Asks a yes-or-no question. Every way out but its OK button is a no. */
export function confirm(question: Question): Promise<boolean> {
  const { title, bodyText, preview, okButtonText, cancelButtonText, isSend, signal } = question;
  const content = (close: (result: boolean) => void) =>
    html`<lib-chat-confirmation-dialog>
      ${bodyText ? html`<p class="base-modal-text">${bodyText}</p>` : nothing} ${preview}
      <footer>
        <button
          type="button"
          class="chat-ulmet-app-button chat-cancel-button primary-grey"
          @click=${() => close(false)}
        >
          ${cancelButtonText}
        </button>
        <button
          type="button"
          class="chat-ulmet-app-button chat-ok-button ${isSend ? 'primary-blue' : 'primary-red'}"
          @click=${() => close(true)}
        >
          ${okButtonText} ${isSend ? icon('send-icon') : nothing}
        </button>
      </footer>
    </lib-chat-confirmation-dialog>`;
  return openModal({ className: 'chat-confirmation-modal', title, content, signal }).closed;
}
