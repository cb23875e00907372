import { build } from '../../core/build.ts';
import { ce, createDiv, setClass } from '../../core/dom/elements.ts';
import { scrolling } from '../../core/dom/scrolling.ts';
import { slots } from '../../core/slots.ts';
import type { button } from '../button.ts';
import { Chooser } from './chooser.ts';
import { DialogForm } from './dialog-form.ts';
import { nameBy } from '../layers.ts';

export interface ListOptions {
  /** The list answers the desktop's hot-key service, where there is one. */
  enableHotkeys?: boolean;
}

/** Lists in a dialog, and the way of the arrow keys through them and the buttons below. */
export abstract class DialogLists extends DialogForm {
  readonly buttons: button[] = [];
  readonly choosers: Pick<Chooser, 'elements' | 'selectHandler' | 'allowClick'>[] = [];
  /** The highlighted place among the rows of all lists followed by the buttons; -1 for none. */
  hkSelected = -1;

  abstract listenToHotkeys(): void;

  /** Adds a list in which every press selects, also one on the row that is selected already. */
  addSelect<Item>(
    items: Item[],
    renderItem?: (item: Item, index: number) => string,
    index?: number,
    options: ListOptions = {},
  ): Chooser<Item> {
    const block = createDiv(this.controls.form, 'popup-select-block show-scrollbar');
    const chooser = this.addList(block, 'dlg-select dlg-width-constrained', items);
    if (renderItem) {
      chooser.itemRenderFunc = (row, item, position) => (row.textContent = renderItem(item, position));
    }
    chooser.fill('width-constrained-1-h');
    if (index !== undefined) chooser.multiselect((position) => position === index);
    if (options.enableHotkeys && slots.HOTKEY) {
      this.listenToHotkeys();
      if (this.hkSelected < 0) this.navigate(true);
    }
    return chooser;
  }

  addOption<Item>(
    items: Item[],
    renderItem: (row: HTMLElement, item: Item) => void,
    index = -1,
  ): Chooser<Item> {
    const block = createDiv(this.controls.form, 'popup-option-block show-scrollbar avail-scrollbar');
    const chooser = this.addList(block, 'dlg-option dlg-width-constrained', items);
    chooser.itemRenderFunc = renderItem;
    chooser.fill();
    chooser.multiselect((position) => position === index);
    return chooser;
  }

  addImageSelect(items: string[]): Chooser<string> {
    const chooser = this.addList(this.addBlock(false, 'popup-image-block'), 'dlg-image-option', items);
    chooser.fill();
    return chooser;
  }

  private addList<Item>(block: HTMLElement, className: string, items: Item[]): Chooser<Item> {
    const chooser = new Chooser<Item>(ce('ul', className, '', block), items);
    chooser.alwaysSelect = true;
    const { title, popupText } = this.controls;
    nameBy(chooser.el, title.textContent ? title : popupText);
    if (build.ios) scrolling.allowChild(block);
    this.choosers.push(chooser);
    return chooser;
  }

  /** The list rows that the keys reach, in the order in which they were added. */
  get hkItems(): HTMLElement[] {
    return this.choosers.flatMap(({ elements }) => elements);
  }

  /** Highlights the next place, or the one before; after the last comes the first. */
  navigate(down: boolean): void {
    const items = this.hkItems;
    const total = items.length + this.buttons.length;
    if (total === 0) return;
    const focused = this.places.indexOf(document.activeElement as HTMLElement);
    const from = focused < 0 ? this.hkSelected : focused;
    this.hkSelected = down ? (from + 1) % total : (Math.max(from, 0) - 1 + total) % total;
    for (const [place, item] of items.entries()) setClass(item, 'navHighlight', place === this.hkSelected);
    for (const [place, { wrapper }] of this.buttons.entries()) {
      setClass(wrapper, 'highlight', place + items.length === this.hkSelected);
    }
    (items[this.hkSelected] ?? this.buttons[this.hkSelected - items.length]!.wrapper).focus();
  }

  protected get places(): HTMLElement[] {
    return [...this.hkItems, ...this.buttons.map(({ wrapper }) => wrapper)];
  }

  /** Does what a press on the highlighted row or button does. */
  protected pressHighlighted(): void {
    let place = this.hkSelected;
    for (const { elements, selectHandler, allowClick } of this.choosers) {
      if (place >= 0 && place < elements.length)
        return allowClick?.(place) === false ? undefined : selectHandler?.(place);
      place -= elements.length;
    }
    this.buttons[place]?.onClick();
  }
}
