import { html, nothing, render } from 'lit';
import { isComposing } from '../../../app/core/input/composing.ts';
import { changes } from '../../../app/core/input/late-press.ts';
import { t } from '../services/texts.ts';
import { themeService } from '../services/theme.ts';
import { icon } from './svg.ts';

interface ModalOptions {
  className: string;
  title: string;
  /** The window's content. It closes the window with true for the user's yes. */
  content(close: (result: boolean) => void): unknown;
  /** Dismisses the window when it is aborted. */
  signal?: AbortSignal | undefined;
}

/** Dismisses a dialog by a press beside it. Who selects a text in it, or drags something, may let go there. */
export function hearPressBeside(dialog: HTMLDialogElement, dismiss: () => void): void {
  let isPressBeside = false;
  dialog.addEventListener('pointerdown', ({ target }) => (isPressBeside = target === dialog));
  dialog.addEventListener('click', ({ target }) => target === dialog && isPressBeside && dismiss());
}

/** A centred window over everything. Its close button, Escape and a press beside it dismiss it; the focus returns. */
export function openModal({ className, title, content, signal }: ModalOptions) {
  const dialog = Object.assign(document.createElement('dialog'), {
    className: `vx-modal ${className}`,
    ariaLabel: title,
  });
  const ended = new AbortController();
  let finish: (result: boolean) => void;
  const closed = new Promise<boolean>((resolve) => (finish = resolve));

  function close(result: boolean): void {
    ended.abort();
    changes(dialog);
    dialog.close();
    render(nothing, dialog);
    dialog.remove();
    finish(result);
  }
  const dismiss = () => close(false);

  function redraw(): void {
    if (ended.signal.aborted) return;
    render(
      html`<div class="chat-dialog-container">
        <header class="base-modal-title-container">
          <h2 class="base-modal-title">${title}</h2>
          <button
            type="button"
            class="vx-icon-button exit-button"
            data-e2e="base-modal-close-button"
            aria-label=${t('wz_chat.close')}
            @click=${dismiss}
          >
            ${icon('close')}
          </button>
        </header>
        ${content(close)}
      </div>`,
      dialog,
    );
  }

  signal?.addEventListener('abort', dismiss, { signal: ended.signal });
  dialog.addEventListener('close', dismiss);
  hearPressBeside(dialog, dismiss);
  dialog.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' || isComposing(event)) return;
    // The page behind the window has a use for the key, too.
    event.preventDefault();
    event.stopPropagation();
    dismiss();
  });
  themeService.apply(dialog, ended.signal);
  document.body.append(dialog);
  changes(dialog);
  redraw();
  dialog.showModal();
  return { closed, redraw };
}
