import { isEqual } from 'es-toolkit';
import { addClass, ce, hasClass, removeClass } from '../../core/dom/elements.ts';
import { handleEvent } from '../../core/dom/events.ts';
import type { GestureEvent } from '../../core/input/gestures.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { installListKeys } from '../list-keys.ts';

/** The row is missing when the index is outside the list, the event when the selection came without a press. */
export type SelectHandler = (index: number, row?: HTMLElement, event?: GestureEvent) => void;

/** The rows' role for screen readers, by the role of their list. */
const rowRoles: Record<string, string> = { menu: 'menuitem', tablist: 'tab', list: 'listitem' };

/**
 * A list whose rows can be selected: one of them, or several with `multi`. The rows are the direct children of the
 * element; `elements` and `list` always keep the same order. Give the element another role than "listbox" first
 * where it is a menu or a row of tabs.
 */
export class Chooser<Item = unknown> {
  readonly el: HTMLElement;
  elements: HTMLElement[] = [];
  /** The item selected last. */
  value: Item | '' = '';
  multi = false;
  /** A press on the selected row selects it again. */
  alwaysSelect = false;
  itemClass = '';

  /** Draws a row. Without it, a row shows its item as text. */
  itemRenderFunc: ((row: HTMLElement, item: Item, index: number) => void) | undefined;
  selectHandler: SelectHandler | undefined;
  unselectHandler: SelectHandler | undefined;
  /** Whether a press may select the row. */
  allowClick: ((index: number) => boolean) | undefined;

  private _index = -1;
  private _list: Item[] = [];
  private _isInitialized = false;
  /** Several rows were marked although only one can be selected. */
  private clearMultiple = false;
  private handlerApplied = false;

  constructor(element: HTMLElement, list?: Item[]) {
    this.el = element;
    element.role ??= 'listbox';
    if (list) this.list = list;
  }

  get list(): Item[] {
    return this._list;
  }
  /** Sets the items without changing the rows: `fill` draws them. */
  set list(list: Item[] | null | undefined) {
    this._isInitialized = typeof list?.length === 'number';
    this._list = list && this._isInitialized ? list : [];
  }
  get isInitialized(): boolean {
    return this._isInitialized;
  }

  /** The selected row's index; -1 for none. */
  get index(): number {
    return this._index;
  }
  set index(index: number) {
    this.setIndex(index);
  }

  /** Draws all rows anew, and selects the first that `isSelected` names, or with `multi` all of them. */
  fill(itemClass = '', isSelected?: (item: Item, index: number) => boolean): void {
    this.itemClass = itemClass;
    const rows = document.createDocumentFragment();
    this.elements = this._list.map((_item, index) => this.makeElement(index, itemClass, rows));
    for (const [index, item] of isSelected ? this._list.entries() : []) {
      if (!isSelected!(item, index)) continue;
      this.setIndex(index);
      if (!this.multi) break;
    }
    this.el.replaceChildren(rows);
    this.applyHandler();
  }

  private applyHandler(): void {
    if (this.handlerApplied) return;
    this.handlerApplied = true;
    installListKeys(this.el);
    const press = (index: number, _row: HTMLElement, event: Event) => {
      const isNew = this.multi || this.alwaysSelect || index !== this._index;
      if (isNew && this.allowClick?.(index) !== false) this.setIndex(index, event as GestureEvent);
    };
    this.addHandler('tap', press);
    // On the rows of a list, a long press may have its own meaning.
    if (this.el.matches('[role=menu], [role=tablist]')) this.addHandler('release', press);
  }

  /** Calls back with the row on which the event happened. */
  addHandler(
    name: string,
    handler: (index: number, row: HTMLElement, event: Event) => void,
    capture = false,
  ): void {
    const onEvent = (event: Event) => {
      let row = event.target as Element | null;
      while (row && row.parentElement !== this.el) row = row.parentElement;
      const index = row ? this.elements.indexOf(row as HTMLElement) : -1;
      if (index >= 0) handler(index, row as HTMLElement, event);
    };
    handleEvent(this.el, name, onEvent, capture);
  }

  makeElement(index: number, itemClass = 'chooseritem', parent?: Node): HTMLElement {
    const row = ce(this.el.matches('ul, ol') ? 'li' : 'div', itemClass, '', parent);
    row.role = rowRoles[this.el.role ?? ''] ?? 'option';
    row.tabIndex = -1;
    this.render(row, index);
    return row;
  }

  private render(row: HTMLElement, index: number): void {
    const item = this._list[index]!;
    if (this.itemRenderFunc) this.itemRenderFunc(row, item, index);
    else row.textContent = String(item ?? '');
  }

  refreshElement(index: number, item: Item): void {
    const row = this.elements[index];
    if (!row) return;
    this._list[index] = item;
    row.replaceChildren();
    this.render(row, index);
  }

  /** An index outside the list clears the selection, and is reported all the same. */
  setIndex(index: number, event?: GestureEvent): void {
    if (this.multi) this.toggle(index, event);
    else this.selectOnly(index, event);
  }

  private toggle(index: number, event?: GestureEvent): void {
    const row = this.elements[index];
    if (!row) return;
    const wasSelected = hasClass(row, 'selected');
    mark(row, !wasSelected);
    (wasSelected ? this.unselectHandler : this.selectHandler)?.(index, row, event);
  }

  private selectOnly(index: number, event?: GestureEvent): void {
    if (this.clearMultiple) for (const row of this.elements) mark(row, false);
    this.clearMultiple = false;
    const before = this.elements[this._index];
    if (before) {
      mark(before, false);
      this.unselectHandler?.(this._index, before, event);
    }
    this._index = index;
    this.value = this._list[index] ?? '';
    const row = this.elements[index];
    if (row) mark(row, true);
    this.selectHandler?.(index, row, event);
  }

  isSelected(index: number): boolean {
    return hasClass(this.elements[index], 'selected');
  }

  setValue(item: Item, event?: GestureEvent): void {
    const index = this._list.indexOf(item);
    if (index >= 0) this.setIndex(index, event);
  }

  /** Marks rows without telling anybody. */
  multiselect(isSelected: (index: number, item: Item) => boolean): void {
    const chosen = this._list.flatMap((item, index) => (isSelected(index, item) ? [index] : []));
    for (const [index, row] of this.elements.entries()) mark(row, chosen.includes(index));
    if (this.multi) return;
    this._index = chosen.length === 1 ? chosen[0]! : -1;
    this.clearMultiple = chosen.length > 1;
  }

  /** Removes rows, and with `alsoList` their items, which it returns. */
  removeElements(index: number, count = 0, alsoList = false): Item[] | undefined {
    if (!(count >= 1) || this.elements.length === 0) return undefined;
    const selected = this.elements[this._index];
    for (const row of this.elements.splice(index, count)) row.remove();
    this.followSelected(selected);
    return alsoList ? this._list.splice(index, count) : undefined;
  }

  splice(index: number, count: number): Item[] {
    return this.removeElements(index, count, true) ?? [];
  }

  /** Adds a row; an index outside the list stands for its end. Without `alsoList`, the item must be listed already. */
  insertElement(index: number, itemClass?: string, alsoList = false, item?: Item): boolean {
    if (!Number.isInteger(index)) return false;
    const at = index < 0 || index > this.elements.length ? this.elements.length : index;
    if (alsoList) this._list.splice(at, 0, item!);
    const selected = this.elements[this._index];
    const row = this.makeElement(at, itemClass);
    this.el.insertBefore(row, this.elements[at] ?? null);
    this.elements.splice(at, 0, row);
    this.followSelected(selected);
    return true;
  }

  /** Keeps the same row selected after others have come or gone before it. */
  private followSelected(row: HTMLElement | undefined): void {
    if (row) this._index = this.elements.indexOf(row);
  }

  /** Takes a new list and changes only the rows that differ. Items that stay must keep their order. */
  updateOrderedList(list: Item[], keyOf: (item: Item) => unknown = (item) => item): void {
    const wanted = new Set(list.map(keyOf));
    for (let index = this._list.length - 1; index >= 0; index--) {
      if (!wanted.has(keyOf(this._list[index]!))) this.splice(index, 1);
    }
    const there = new Set(this._list.map(keyOf));
    for (const [index, item] of list.entries()) {
      if (!there.has(keyOf(item))) this.insertElement(index, this.itemClass, true, item);
      else if (isEqual(this._list[index], item)) this._list[index] = item;
      else this.refreshElement(index, item);
    }
  }
}

function mark(row: HTMLElement, selected: boolean): void {
  row.classList.toggle('selected', selected);
  if (row.role === 'option' || row.role === 'tab') row.ariaSelected = String(selected);
  if (METRICS.STATIC_LAYOUT) return;
  const text = row.querySelector('.bottom-menu-item-text');
  if (selected) addClass(text, 'text-selected');
  else removeClass(text, 'text-selected');
}
