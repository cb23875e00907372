import { html } from 'lit';
import { t } from '../../services/texts.ts';
import { openModal } from '../../ui-kit/modal.ts';
import { icon } from '../../ui-kit/svg.ts';
import type { View } from '../state.ts';
import { sizeLimitText } from './pending-files.ts';

/** Lets files be dropped anywhere on the view. */
export function acceptDrops(view: View, root: HTMLElement): void {
  // "dragenter" on a child comes before "dragleave" on its parent, so only leaving the last entered element ends the
  // drag.
  let entered: EventTarget | null = null;
  const show = (dragging: boolean) => {
    if (view.dragging === dragging) return;
    view.dragging = dragging;
    view.redraw();
  };
  const listen = (
    type: 'dragenter' | 'dragover' | 'dragleave' | 'drop',
    handle: (event: DragEvent) => void,
  ) =>
    root.addEventListener(type, (event) => {
      const { config, composer, readOnly, previewMode, selectMessagesMode } = view;
      if (!event.dataTransfer?.types.includes('Files')) return;
      // Otherwise the browser would open the file in place of the app.
      event.preventDefault();
      event.stopPropagation();
      if (composer.mayAttach && !(config?.disableDragDrop || readOnly || previewMode || selectMessagesMode))
        return handle(event);
      event.dataTransfer.dropEffect = 'none';
      show(false);
    });

  listen('dragenter', ({ target }) => (entered = target));
  listen('dragover', () => show(true));
  listen('dragleave', ({ target }) => target === entered && show(false));
  listen('drop', ({ dataTransfer }) => {
    show(false);
    view.composer.files.add(filesOf(dataTransfer!), (names) => tellTooLarge(view, names));
  });
}

/** The dropped files without folders. A folder comes as a file with a size of its own, and no content. */
const filesOf = ({ items }: DataTransfer): File[] =>
  [...items].flatMap((item) => {
    const file = item.getAsFile();
    return file && item.webkitGetAsEntry()?.isDirectory ? new File([], file.name) : (file ?? []);
  });

function tellTooLarge({ signal }: View, names: string): void {
  const content = (close: (result: boolean) => void) =>
    html`<lib-chat-confirmation-dialog>
      <p class="base-modal-text">${names}</p>
      <p class="base-modal-text">${sizeLimitText()}</p>
      <footer>
        <button
          type="button"
          class="chat-ulmet-app-button primary-blue"
          autofocus
          @click=${() => close(true)}
        >
          ${t('wz_chat.ok')}
        </button>
      </footer>
    </lib-chat-confirmation-dialog>`;
  openModal({ className: 'chat-confirmation-modal', title: t('wz_chat.fileTooLarge'), content, signal });
}

export function dropOverlay({ currentConversation: { stream, name } }: View) {
  return html`<div class="chat-drop">
    ${icon('cloud-upload')}
    <b
      >${stream ? t('wz_chat.uploadFileToStreamConversation', { name }) : t('wz_chat.uploadFileToConversation')}</b
    >
    ${sizeLimitText()}
  </div>`;
}
