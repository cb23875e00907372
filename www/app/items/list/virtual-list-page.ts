import { createDiv, px } from '../../core/dom/elements.ts';

/** Makes rows and fills them. */
export interface RowProvider<Row> {
  listLength(): number;
  makeElement(page: HTMLElement): { element: Row; div: HTMLElement };
  /** Fills a row with the list's entry at that index; -1 for none. */
  setElement(div: HTMLElement, element: Row, index: number): void;
}

/** A run of rows that lie below one another, and move along a long list together. */
export class VirtualListPage<Row> {
  readonly element: HTMLElement;
  /** The list's index of the page's first row; undefined while the page isn't shown. */
  topIndex: number | undefined;
  /** How many of the rows are shown. */
  count = 0;
  private readonly provider: RowProvider<Row>;
  private readonly itemHeight: number;
  private readonly rows: { element: Row; div: HTMLElement }[] = [];

  constructor(list: HTMLElement, provider: RowProvider<Row>, itemHeight: number) {
    this.element = createDiv(list, 'virtual-page');
    this.element.role = 'presentation';
    this.provider = provider;
    this.itemHeight = itemHeight;
  }

  /** Makes the rows that are missing. None is ever removed. */
  setPageSize(size: number): void {
    while (this.rows.length < size) {
      const row = this.provider.makeElement(this.element);
      row.div.style.top = px(this.rows.length * this.itemHeight);
      row.div.style.height = px(this.itemHeight);
      row.div.hidden = true;
      this.rows.push(row);
    }
  }

  /** Moves the page and fills its rows. False when it is there already, and the list is still the same. */
  positionAtIndex(index: number | undefined, listLength: number, isNewList = false): boolean {
    if (index === this.topIndex && !isNewList) return false;
    this.topIndex = index;
    this.count = index === undefined ? 0 : Math.max(0, Math.min(this.rows.length, listLength - index));
    for (const [place, { element, div }] of this.rows.entries()) {
      const isShown = place < this.count;
      // A row that is hidden already is empty.
      if (!isShown && div.hidden) continue;
      div.hidden = !isShown;
      this.provider.setElement(div, element, isShown ? index! + place : -1);
    }
    this.element.style.height = px(this.count * this.itemHeight);
    this.element.style.top = px((index ?? 0) * this.itemHeight);
    return true;
  }

  /** The rows that are shown, from the top. */
  elements(): Row[] {
    return this.rows.slice(0, this.count).map(({ element }) => element);
  }

  elementByIndex(index: number): Row | undefined {
    if (this.topIndex === undefined || index < this.topIndex) return undefined;
    return index < this.topIndex + this.count ? this.rows[index - this.topIndex]?.element : undefined;
  }

  /** The index of the list's entry to which an element belongs; -1 for none. */
  indexOf(element: Element): number {
    const place = this.rows.findIndex(({ div }) => div.contains(element));
    return place < 0 || this.topIndex === undefined ? -1 : this.topIndex + place;
  }
}
