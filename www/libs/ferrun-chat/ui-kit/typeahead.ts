import { html, render } from 'lit';
import { endOfPress } from '../../../app/core/input/press.ts';
import { isMobile } from '../helpers/device.ts';
import { keepBeside } from './placing.ts';

interface ListOwner<Row> {
  /** The editable element. It keeps the focus, and names the highlighted row. */
  field: HTMLElement;
  label(): string;
  row(row: Row): unknown;
  /** Tells a row from the others, also in the next answer. */
  idOf(row: Row): string;
  choose(row: Row): void;
}

/** Pixels: the tallest list, the same above an iPhone's keyboard, and the widest field that a list spans. */
const tallest = 243;
const tallestOnIphone = 140;
const narrow = 450;

let lists = 0;

/** The list of people or commands that is offered while one types. */
export class Typeahead<Row> {
  /** The list's element, which its owner puts into the page. */
  readonly element = document.createElement('div');
  #owner: ListOwner<Row>;
  #rows: Row[] = [];
  #selected = 0;
  /** Counts lookups and closings: only the answer to the newest is wanted. */
  #attempt = 0;
  #stopPlacing: (() => void) | undefined;
  /** Settles when a press on a row has ended: until then, new rows would move below the finger. */
  #press: Promise<void> | undefined;

  constructor(owner: ListOwner<Row>, signal: AbortSignal) {
    this.#owner = owner;
    const id = `vx-suggestions-${++lists}`;
    Object.assign(this.element, {
      id,
      className: 'vx-dropdown vx-suggestions',
      popover: 'manual',
      role: 'listbox',
      tabIndex: -1,
    });
    this.element.addEventListener('mousedown', (event) => event.preventDefault());
    this.element.addEventListener('pointerdown', () => (this.#press = endOfPress(signal)));
    owner.field.addEventListener('blur', () => this.#isLeft && this.close(), { signal });
    signal.addEventListener('abort', () => this.close());
  }

  /**
   * Who is only in another window hasn't left the field, and goes on choosing: without the list, Enter would send the
   * half-written name. `:focus` doesn't match meanwhile.
   */
  get #isLeft(): boolean {
    return document.activeElement !== this.#owner.field;
  }

  /**
   * Shows the lookup's rows, beside a stretch of the text if one is given. Until it ends, only the old rows that still
   * fit stay, so that Enter can't choose another. A lookup without an answer changes nothing.
   */
  async offer(lookup: Promise<Row[] | void>, fits: (row: Row) => boolean, beside?: Range): Promise<void> {
    const fitting = this.#rows.filter(fits);
    if (!fitting.length) this.close();
    else {
      this.#rows = fitting;
      this.#highlight(0);
    }
    const attempt = ++this.#attempt;
    const rows = await lookup;
    await this.#press;
    if (attempt !== this.#attempt || !rows) return;
    if (!rows.length || this.#isLeft) return this.close();
    // Keeps the row that the user has chosen by arrow keys meanwhile.
    const chosen = this.#selected > 0 && this.#rows[this.#selected];
    const { idOf } = this.#owner;
    const place = chosen ? rows.findIndex((row) => idOf(row) === idOf(chosen)) : 0;
    this.#rows = rows;
    this.element.ariaLabel = this.#owner.label();
    this.element.togglePopover(true);
    this.#highlight(Math.max(place, 0));
    this.#place(beside);
  }

  close(): void {
    this.#attempt++;
    if (!this.#rows.length) return;
    this.#rows = [];
    this.#stopPlacing?.();
    if (this.element.matches(':popover-open')) this.element.hidePopover();
    this.#owner.field.removeAttribute('aria-controls');
    this.#owner.field.removeAttribute('aria-activedescendant');
  }

  /** Whether the list has taken the key. On a phone rows are tapped, and Enter sends as ever. */
  takesKey(event: KeyboardEvent): boolean {
    const { key, shiftKey } = event;
    if (!this.#rows.length || (isMobile() && key !== 'Escape')) return false;
    if (key === 'Escape') this.close();
    else if (key === 'Enter' && !shiftKey) this.#choose(this.#rows[this.#selected]!);
    else if (key === 'ArrowDown') this.#highlight(this.#selected + 1);
    else if (key === 'ArrowUp') this.#highlight(this.#selected - 1);
    else return false;
    event.preventDefault();
    event.stopPropagation();
    return true;
  }

  /** Takes a row. The list closes last, as what the choice writes would open it again. */
  #choose(row: Row): void {
    this.#owner.choose(row);
    this.close();
  }

  #highlight(index: number): void {
    const { element } = this;
    const selected = (this.#selected = (index + this.#rows.length) % this.#rows.length);
    const option = (row: Row, at: number) =>
      html`<div
        role="option"
        id="${element.id}-${at}"
        aria-selected=${at === selected && !isMobile()}
        @click=${() => this.#choose(row)}
      >
        ${this.#owner.row(row)}
      </div>`;
    render(this.#rows.map(option), element);
    element.children[selected]!.scrollIntoView({ block: 'nearest' });
    this.#owner.field.setAttribute('aria-controls', element.id);
    this.#owner.field.setAttribute('aria-activedescendant', `${element.id}-${selected}`);
  }

  #place(beside: Range | undefined): void {
    const { field } = this.#owner;
    const frame = field.closest<HTMLElement>('.text-area-container')!;
    const area = field.closest('.chat-main')?.querySelector('.maincontent');
    const spans = isMobile() || frame.offsetWidth < narrow;
    const room = /iPhone|iPod/.test(navigator.userAgent)
      ? tallestOnIphone
      : (area?.clientHeight ?? Infinity) - 28;
    this.element.style.width = spans ? `${frame.offsetWidth}px` : '';
    this.element.style.maxHeight = `${Math.min(room, tallest)}px`;
    const atText = beside &&
      !spans && { contextElement: field, getBoundingClientRect: () => beside.getBoundingClientRect() };
    this.#stopPlacing?.();
    this.#stopPlacing = keepBeside(atText || frame, this.element, {
      placements: ['top-start', 'bottom-start'],
      gap: 8,
    });
  }
}
