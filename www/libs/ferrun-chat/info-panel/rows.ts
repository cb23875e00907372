import { clamp } from 'es-toolkit';
import { html } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { styleMap } from 'lit/directives/style-map.js';
import { BaseElement, define } from '../../elements/base.ts';

/**
 * In rows: the window's height, what is drawn beyond each of its ends, and what is left when the next page is wanted.
 */
const windowRows = 5;
const spareRows = 2;
const nearEnd = 5;

export interface RowSource<T> {
  items: readonly T[];
  /** Pixels. */
  rowHeight: number;
  keyOf(item: T): string;
  /** Its first button takes the `tabindex`. */
  row(item: T, tabindex: number): unknown;
  more(): unknown;
}

/** A scrolling list with rows of one height, of which only those in view are in the page. It is one tab stop. */
class VxRows<T> extends BaseElement {
  static override properties = {
    source: { attribute: false },
    first: { state: true },
    current: { state: true },
  };

  declare source: RowSource<T>;
  declare private first: number;
  /** The row that the arrow keys start from. */
  declare private current: number;

  #sizes = new ResizeObserver(() => this.#followScrolling());

  constructor() {
    super();
    this.first = this.current = 0;
    this.addEventListener('scroll', () => this.#followScrolling(), { passive: true });
    this.addEventListener('keydown', (event) => this.#move(event));
  }

  override connectedCallback(): void {
    super.connectedCallback();
    // The browser resets the scroll position of an element that is moved or hidden, without an event.
    this.#sizes.observe(this);
    if (this.first) this.scrollTop = this.first * this.source.rowHeight;
  }

  protected override gone(): void {
    this.#sizes.disconnect();
  }

  protected override render() {
    const { items, rowHeight, keyOf, row } = this.source;
    const first = clamp(this.first, 0, Math.max(items.length - windowRows, 0));
    const from = Math.max(first - spareRows, 0);
    const drawn = items.slice(from, first + windowRows + 1 + spareRows);
    const tabStop = clamp(this.current, first, Math.min(first + windowRows, items.length - 1));
    const entry = (item: T, index: number) =>
      html`<li
        aria-posinset=${index + 1}
        aria-setsize=${items.length}
        style=${styleMap({ height: `${rowHeight}px` })}
        @focusin=${() => (this.current = index)}
      >
        ${row(item, index === tabStop ? 0 : -1)}
      </li>`;
    this.style.maxHeight = `${windowRows * rowHeight}px`;
    return html`<ul
      style=${styleMap({ height: `${items.length * rowHeight}px`, paddingTop: `${from * rowHeight}px` })}
    >
      ${repeat(drawn, keyOf, (item, at) => entry(item, from + at))}
    </ul>`;
  }

  protected override updated(): void {
    const { items, more } = this.source;
    if (items.length - (this.first + windowRows + spareRows) < nearEnd) more();
  }

  #followScrolling(): void {
    if (this.clientHeight) this.first = Math.floor(Math.max(this.scrollTop, 0) / this.source.rowHeight);
  }

  async #move(event: KeyboardEvent): Promise<void> {
    const { items, rowHeight } = this.source;
    const last = items.length - 1;
    const wanted = { ArrowUp: this.current - 1, ArrowDown: this.current + 1, Home: 0, End: last }[event.key];
    if (wanted === undefined) return;
    event.preventDefault();
    this.current = clamp(wanted, 0, last);
    const top = this.current * rowHeight;
    this.scrollTop = clamp(this.scrollTop, top - (windowRows - 1) * rowHeight, top);
    this.#followScrolling();
    await this.updateComplete;
    this.querySelector<HTMLElement>(`[aria-posinset="${this.current + 1}"] button`)?.focus();
  }
}

define('vx-rows', VxRows);
