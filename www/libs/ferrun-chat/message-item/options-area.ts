import type { Placement } from '@floating-ui/dom';
import { changes } from '../../../app/core/input/late-press.ts';
import { keepBeside, type Placing } from '../ui-kit/placing.ts';
import type { ChatItem } from './chat-item.ts';

/**
 * How many pixels the bar reaches into its item. For a mouse it is half the bar: whoever goes straight to a button then
 * doesn't leave the item on the way.
 */
const overlap = { mouse: 20, finger: 4 };
const steps: Partial<Record<string, number>> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 };

/** The open bar or menu. There is one at a time, so that one listener on the page serves every item. */
let opened: OptionsArea | undefined;

function closeFromOutside({ target }: Event): void {
  opened?.pressed(target as Element);
}

/** When an item's bar and its menu are open, and where. */
export class OptionsArea {
  state: 'closed' | 'bar' | 'menu' = 'closed';
  #owner: ChatItem;
  /** The floating elements, each with the function that ends its placing. */
  #placed = new Map<HTMLElement, () => void>();
  #isReturningFocus = false;

  constructor(owner: ChatItem) {
    this.#owner = owner;
  }

  /** Opens the bar, unless another message's menu is open. */
  open(): void {
    if (this.#isReturningFocus || this.#owner.isReadOnly || this.#owner.editor.isOpen) return;
    if (this.state === 'closed' && opened?.state !== 'menu') this.#enter('bar');
  }

  /** Opens the bar by a tap. It may come up below the finger, and a second tap there isn't meant for its buttons. */
  async openByTap(): Promise<void> {
    if (this.state !== 'closed') return;
    this.open();
    await this.#owner.updateComplete;
    for (const element of this.#floating()) changes(element);
  }

  close(): void {
    for (const element of this.#floating()) changes(element);
    this.#vanish();
  }

  #vanish(): void {
    if (this.state === 'closed') return;
    // The focus would be lost with the button that has it.
    if (this.#floating().some((element) => element.matches(':focus-within'))) this.focusItem();
    this.#enter('closed');
  }

  /** Gives the item the focus without opening its bar. */
  focusItem(): void {
    this.#isReturningFocus = true;
    this.#owner.querySelector<HTMLElement>('.chat-item')?.focus({ preventScroll: true });
    this.#isReturningFocus = false;
  }

  toggleMenu(): void {
    if (this.state !== 'menu') return void this.openMenu();
    this.#owner.querySelector<HTMLElement>('#message-options-more')?.focus();
    this.#enter('bar');
  }

  async openMenu(focused = 'button'): Promise<void> {
    this.#enter('menu');
    await this.#owner.updateComplete;
    this.#owner.querySelector<HTMLElement>(`.more-options ${focused}`)?.focus({ preventScroll: true });
  }

  /** Called when the pointer or the focus has left the item. */
  leave(): void {
    if (this.state === 'bar') this.#vanish();
  }

  pressed(target: Element): void {
    const inside = this.state === 'menu' ? this.#floating() : [this.#owner];
    if (!inside.some((element) => element.contains(target))) this.close();
  }

  /** Enter on the item opens the bar, Escape closes the menu or else the bar, and the arrows move through either. */
  press(event: KeyboardEvent): void {
    const target = event.target as Element;
    const within = this.#floating().find((element) => element.contains(target));
    const step = steps[event.key];
    if (event.key === 'Escape' && this.#floating().length) {
      if (this.state === 'menu') this.toggleMenu();
      else this.close();
    } else if (event.key === 'Enter' && target.matches('.chat-item')) {
      this.open();
    } else if (within && step) {
      const buttons = [...within.querySelectorAll<HTMLElement>('button:enabled')];
      buttons.at((buttons.indexOf(target as HTMLElement) + step) % buttons.length)?.focus();
    } else return;
    event.preventDefault();
    event.stopPropagation();
  }

  /** Called after each drawing: places new elements, and forgets those that are gone. */
  place(): void {
    if (this.state === 'closed' && !this.#placed.size) return;
    const floating = this.#owner.isConnected ? this.#floating() : [];
    for (const [element, stop] of this.#placed) {
      if (floating.includes(element)) continue;
      stop();
      this.#placed.delete(element);
    }
    for (const element of floating.filter((each) => !this.#placed.has(each))) {
      element.showPopover();
      const [anchor, placing] = this.#placingOf(element);
      this.#placed.set(
        element,
        keepBeside(anchor, element, { ...placing, boundary: this.#owner.view?.maincontent }),
      );
    }
  }

  #placingOf(element: HTMLElement): [Element, Placing] {
    const more = element.matches('.more-options') && this.#owner.querySelector('#message-options-more');
    if (more) return [more, { placements: ['bottom-end', 'top-end', 'left'] }];
    const most = matchMedia('(pointer: fine)').matches ? overlap.mouse : overlap.finger;
    const gap = (placement: Placement) => -Math.min(most, this.#roomFor(element, placement));
    return [this.#owner, { placements: ['top-end', 'bottom-end'], gap, staysInside: true }];
  }

  /** How many pixels lie between the item's edge on the bar's side and the words that the bar could cover. */
  #roomFor(bar: HTMLElement, placement: Placement): number {
    const words = this.#owner.querySelector('.text-content, .html-content')?.getBoundingClientRect();
    const { top, right, bottom } = this.#owner.getBoundingClientRect();
    if (!words || words.right <= right - bar.offsetWidth) return Infinity;
    return placement === 'top-end' ? words.top - top : bottom - words.bottom;
  }

  #floating(): HTMLElement[] {
    return [...this.#owner.querySelectorAll<HTMLElement>('.message-options, .more-options')];
  }

  #enter(state: OptionsArea['state']): void {
    if (state !== 'closed' && opened && opened !== this) opened.#vanish();
    this.state = state;
    opened = state === 'closed' ? undefined : this;
    if (opened) document.addEventListener('pointerdown', closeFromOutside, true);
    else document.removeEventListener('pointerdown', closeFromOutside, true);
    this.#owner.detectChanges();
  }
}
