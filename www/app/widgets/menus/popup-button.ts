import { ce, createDiv, setClass } from '../../core/dom/elements.ts';
import { handleClick, handleEvent } from '../../core/dom/events.ts';
import type { GestureEvent } from '../../core/input/gestures.ts';
import { customButton, type PressCallback } from '../custom-button.ts';
import { icon } from '../icon.ts';
import { PopupList, type ListPopup } from './popup-list.ts';
import type { PopupItem } from './popup-row.ts';
import type { PopupOptions } from './popup.ts';

interface PopupButtonOptions {
  /** How the list opens, and what is on it at first. */
  popup?: PopupOptions & { list?: readonly PopupItem[] };
  /** Whether the list may open; without it, when there is something on it. */
  shouldEnablePopup?: (list: readonly PopupItem[]) => boolean;
  primaryDescription?: string;
  secondaryDescription?: string;
  caret?: boolean;
  /** A long press opens no list until the button gets another one. */
  noPopup?: boolean;
}

/** How far the list reaches over the button's edge. */
const OVERLAP = 5;

/** A button with a list of other choices, behind its caret, a long press or the arrow key down. */
export class CustomButtonWithPopup extends customButton {
  readonly options: PopupButtonOptions;
  list: readonly PopupItem[];
  popup: ListPopup | undefined;
  readonly caret: { el: HTMLElement; hidden: boolean } | undefined;
  readonly primaryDescription: HTMLElement | undefined;
  readonly secondaryDescription: HTMLElement | undefined;
  /** Whether a tap opens the list, too. */
  private isForced = false;
  private opensOnHold: boolean;

  constructor(
    container?: Node | null,
    callback?: PressCallback | null,
    label?: string,
    options: PopupButtonOptions = {},
  ) {
    super(container, callback, label, true);
    const { primaryDescription, secondaryDescription } = options;
    this.options = options;
    this.list = options.popup?.list ?? [];
    this.opensOnHold = !options.noPopup;
    if (primaryDescription !== undefined) {
      this.primaryDescription = createDiv(this.wrapper, 'primary-desc', primaryDescription);
    }
    if (secondaryDescription !== undefined) {
      this.secondaryDescription = createDiv(this.wrapper, 'secondary-desc', secondaryDescription);
    }
    if (options.caret !== false) {
      const el = ce('span', `chevron ${icon('chevron-down')}`, '', this.content);
      this.caret = { el, hidden: false };
      handleClick(el, (event) => this.openPopup(event));
    }
    this.updateShowCaret();

    handleEvent(this.wrapper, 'hold', (event) => {
      if (this.opensOnHold) this.openPopup(event);
    });
    handleEvent(this.wrapper, 'keydown', (event) => {
      if (event.key !== 'ArrowDown') return;
      event.preventDefault();
      this.openPopup(event);
    });
  }

  private get mayOpen(): boolean {
    const { shouldEnablePopup } = this.options;
    return shouldEnablePopup ? shouldEnablePopup(this.list) : this.list.length > 0;
  }

  protected override onTap(event: GestureEvent): void {
    if (this.isForced) this.openPopup(event);
    else super.onTap(event);
  }

  openPopup(event: Event): void {
    if (!this.mayOpen) return;
    event.stopPropagation();
    const anchor = this.caret && !this.caret.hidden ? this.caret.el : this.wrapper;
    const { left, width, top, bottom } = anchor.getBoundingClientRect();
    const y = { up: top + OVERLAP, down: bottom - OVERLAP };
    const onClose = () => (this.popup = undefined);
    this.popup = PopupList(left + width / 2, y, this.list, { ...this.options.popup, onClose });
  }

  /** Gives the button another list. With `forceSelection`, a tap opens it in place of running the callback. */
  setPopupList(list: readonly PopupItem[], forceSelection = false): void {
    this.list = list;
    this.popup?.update(list);
    this.updateShowCaret();
    this.isForced = forceSelection;
    this.opensOnHold = true;
    setClass(this.wrapper, 'force-popup-selection', forceSelection);
  }

  /** Shows or hides the caret. When it is hidden, an open list closes. */
  showCaret(shown: boolean): void {
    setClass(this.wrapper, 'has-caret', shown);
    this.wrapper.ariaHasPopup = shown ? 'menu' : null;
    if (!this.caret) return;
    this.caret.hidden = !shown;
    setClass(this.caret.el, 'hidden', !shown);
    if (!shown) this.popup?.close();
  }

  updateShowCaret(): void {
    this.showCaret(this.mayOpen);
  }

  showSecondaryDescription(shown: boolean): void {
    setClass(this.secondaryDescription, 'hidden', !shown);
  }
}
