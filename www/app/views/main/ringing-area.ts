import { handleEvent } from '../../core/dom/events.ts';
import { raise } from '../../core/input/focus.ts';
import { kivo } from '../../core/kivo.ts';
import { isInputFocused } from '../../core/utils/page.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { emptyClosed, keepOnTop } from '../../widgets/layers.ts';

/**
 * Where a ringing call shows. It lies among the pages; while a dialog is open it rises above that, so that the call
 * can be answered and the dialog stays as it is.
 */
export class RingingArea {
  readonly element: HTMLDialogElement;
  private showing: 'incoming' | 'dialled' | undefined;

  constructor(element: HTMLDialogElement) {
    this.element = element;
    element.tabIndex = -1;
    // Only the call's end takes it away.
    handleEvent(element, 'keydown', (event) => event.key === 'Escape' && event.preventDefault());
    handleEvent(element, 'cancel', (event) => event.preventDefault());
    handleEvent(element, 'close', () => this.showing && (element.open = true));
  }

  show(isIncoming: boolean): void {
    const { element } = this;
    const showing = isIncoming ? 'incoming' : 'dialled';
    if (this.showing === showing) return;
    this.showing = showing;
    const isTyping = isInputFocused(true);
    element.role = isIncoming ? 'alertdialog' : null;
    const isCovered = isIncoming && document.querySelector('dialog:modal') !== null;
    if (element.open && isCovered) element.close();
    if (isCovered) {
      raise(element);
      keepOnTop();
    } else {
      // The method would take the focus.
      element.open = true;
    }

    if (!METRICS.STATIC_LAYOUT) {
      element.focus({ preventScroll: true });
      kivo.hideSoftKeyboard();
    } else if (isIncoming && !isTyping) {
      element.querySelector<HTMLElement>('.inbound-answer')?.focus({ preventScroll: true });
    } else if (isCovered || !isTyping) {
      // What has dialled a call may lie under it; and the next blank of somebody who types would press a button.
      element.focus({ preventScroll: true });
    }
  }

  hide(): void {
    this.showing = undefined;
    this.element.close();
    emptyClosed(this.element);
  }
}
