import { build } from '../../core/build.ts';
import { createDiv, px } from '../../core/dom/elements.ts';
import { handleClick, handleEvent } from '../../core/dom/events.ts';
import type { GestureEvent } from '../../core/input/gestures.ts';
import { kivo } from '../../core/kivo.ts';
import { pageSizeFor, placePages, type Places } from './pages.ts';
import { VirtualListPage, type RowProvider } from './virtual-list-page.ts';

/** In ms: this long after its last movement, a list has come to rest. */
const REST_AFTER = 200;
/** In pixels. iPhones report the window's size late. */
const IOS_LEAST_SIDE = 1500;

/** A scrolling list of any length, in which two pages of rows take turns. It is empty until `listChanged`. */
export class VirtualList<Row> {
  /** The element that scrolls. */
  readonly element: HTMLElement;
  selectHandler: ((index: number, row: Row, event: GestureEvent) => void) | undefined;
  /** Runs after each step. `moved` says whether rows have got other entries. */
  onScrolled: ((moved: boolean) => void) | undefined;
  onScrollEnded: ((moved: boolean) => void) | undefined;

  private readonly provider: RowProvider<Row>;
  private readonly itemHeight: number;
  private readonly list: HTMLElement;
  private readonly pages: readonly [VirtualListPage<Row>, VirtualListPage<Row>];
  private pageSize = 0;
  private listLen = 0;
  private lastTop = 0;
  private windowMoved = false;
  private restTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(parent: HTMLElement, provider: RowProvider<Row>, itemHeight: number, outerClass = '') {
    this.provider = provider;
    this.itemHeight = itemHeight;
    this.element = createDiv(parent, `virtual-list ${outerClass}`.trim());
    this.list = createDiv(this.element, 'virtual-list-inner');
    this.list.role = 'presentation';
    const makePage = () => new VirtualListPage(this.list, provider, itemHeight);
    this.pages = [makePage(), makePage()];
    handleEvent(this.element, 'scroll', () => this.onScroll());
    handleClick(this.list, (event) => {
      const index = this.indexOf(event.target as Element);
      const row = this.elementByIndex(index);
      if (row) this.selectHandler?.(index, row, event);
    });
  }

  private onScroll(): void {
    const top = this.element.scrollTop;
    // A hidden list reports that it is at its top, which isn't true.
    if (top !== 0 || this.element.clientHeight > 0) this.scrollTo(top);
  }

  /** Moves the pages of rows to where the list has been scrolled to. */
  scrollTo(top: number, isNewList = false): void {
    const { itemHeight, pageSize, listLen: length } = this;
    const height = this.element.clientHeight;
    const end = Math.max(0, length * itemHeight - height);
    const from = Math.min(Math.max(0, top), end);
    const isDown = isNewList || from > this.lastTop;
    this.lastTop = from;
    const before: Places = isNewList
      ? [undefined, undefined]
      : [this.pages[0].topIndex, this.pages[1].topIndex];
    const places = placePages(
      before,
      { length, itemHeight, pageSize },
      { top: from, bottom: from + height, isDown },
    );
    const moves = this.pages.map((page, number) => page.positionAtIndex(places[number], length, isNewList));
    const moved = moves.includes(true);
    this.windowMoved ||= moved;
    this.onScrolled?.(moved);
    clearTimeout(this.restTimer);
    this.restTimer = setTimeout(() => this.endScroll(), REST_AFTER);
  }

  private endScroll(): void {
    clearTimeout(this.restTimer);
    const moved = this.windowMoved;
    this.windowMoved = false;
    this.onScrollEnded?.(moved);
  }

  /** Puts the row at the window's top, as far as the list's end allows. A negative index counts from there. */
  scrollToIndex(index: number): void {
    const wanted = index < 0 ? this.listLen + index : index;
    this.moveTo(wanted * this.itemHeight);
  }

  /** Moves the list only as far as it takes to see the whole row. */
  reveal(index: number): void {
    const { scrollTop, clientHeight } = this.element;
    const top = index * this.itemHeight;
    const lowest = top + this.itemHeight - clientHeight;
    if (scrollTop > top) this.moveTo(top);
    else if (scrollTop < lowest) this.moveTo(lowest);
  }

  private moveTo(top: number): void {
    this.element.scrollTop = top;
    // Draws the rows at once: the browser's own event comes only with the next frame.
    this.scrollTo(this.element.scrollTop);
  }

  /** Draws a list that has other entries. It stays where it is, or goes to the given place. */
  listChanged(top = this.element.scrollTop): void {
    this.setPageSize();
    this.listLen = this.provider.listLength();
    this.list.style.height = px(this.listLen * this.itemHeight);
    this.element.scrollTop = top;
    this.scrollTo(this.element.scrollTop, true);
    this.endScroll();
  }

  /** Makes more rows for a larger window. They stay afterwards. */
  private setPageSize(): boolean {
    const side = Math.max(kivo.v.w, kivo.v.h, build.ios ? IOS_LEAST_SIDE : 0);
    const size = pageSizeFor(side, this.itemHeight);
    if (size <= this.pageSize) return false;
    this.pageSize = size;
    for (const page of this.pages) page.setPageSize(size);
    return true;
  }

  onSize(): void {
    const hasMoreRows = this.setPageSize();
    this.scrollTo(this.element.scrollTop, hasMoreRows);
  }

  /** The entries that have rows; `last` is not included. */
  activeRange(): { first: number; last: number } {
    const shown = this.shownPages();
    const [first = 0] = shown.map(({ topIndex }) => topIndex!);
    return { first, last: shown.reduce((last, page) => Math.max(last, page.topIndex! + page.count), 0) };
  }

  /** The rows that are in use, in the list's order. */
  activeElements(): Row[] {
    return this.shownPages().flatMap((page) => page.elements());
  }

  private shownPages(): VirtualListPage<Row>[] {
    return this.pages
      .filter(({ topIndex }) => topIndex !== undefined)
      .toSorted((a, b) => a.topIndex! - b.topIndex!);
  }

  firstVisible(): number {
    return Math.floor(this.element.scrollTop / this.itemHeight);
  }

  /** The row after the last visible one. */
  lastVisible(): number {
    const { scrollTop, clientHeight } = this.element;
    return Math.min(Math.ceil((scrollTop + clientHeight) / this.itemHeight), this.listLen);
  }

  /** How many rows fit into the window. */
  rowsSeen(): number {
    return Math.floor(this.element.clientHeight / this.itemHeight);
  }

  elementByIndex(index: number): Row | undefined {
    return this.pages[0].elementByIndex(index) ?? this.pages[1].elementByIndex(index);
  }

  /** The index of the entry to which an element belongs; -1 for none. */
  private indexOf(element: Element): number {
    return Math.max(...this.pages.map((page) => page.indexOf(element)));
  }
}
