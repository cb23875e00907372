import { handleEvent } from '../../core/dom/events.ts';
import { kivo } from '../../core/kivo.ts';
import { isInputFocused } from '../../core/utils/page.ts';
import { METRICS } from '../../core/view/metrics.ts';

/**
 * Where a ringing call shows. It lies among the pages; while a dialog is open it rises above that, so that the call
 * can be answered and the dialog stays as it is.
 */
export class RingingArea {
  readonly element: HTMLDialogElement;
  private isShowing = false;

  constructor(element: HTMLDialogElement) {
    this.element = element;
    element.tabIndex = -1;
    // Only the call's end takes it away.
    handleEvent(element, 'keydown', (event) => event.key === 'Escape' && event.preventDefault());
    handleEvent(element, 'cancel', (event) => event.preventDefault());
    handleEvent(element, 'close', () => this.isShowing && (element.open = true));
  }

  show(isIncoming: boolean): void {
    const { element } = this;
    const isTyping = isInputFocused(true);
    this.isShowing = true;
    element.role = isIncoming ? 'alertdialog' : null;
    const isCovered = isIncoming && document.querySelector('dialog:modal') !== null;
    if (isCovered) element.showModal();
    // The method would take the focus.
    else element.open = true;

    if (!METRICS.STATIC_LAYOUT) {
      element.focus({ preventScroll: true });
      kivo.hideSoftKeyboard();
    } else if (isIncoming && !isTyping) {
      element.querySelector<HTMLElement>('.inbound-answer')?.focus({ preventScroll: true });
    } else if (isCovered) {
      // The next blank that the user types would press a button.
      element.focus();
    }
  }

  hide(): void {
    this.isShowing = false;
    this.element.close();
  }
}
