import { ce, createDiv, setClass } from '../../core/dom/elements.ts';
import { handleClick, handleEvent } from '../../core/dom/events.ts';
import { reportException } from '../../core/namespace.ts';
import type { LineContainer } from '../../items/containers/line/line-container.ts';
import type { PresenceEvent } from '../../items/records.ts';
import { watchInView } from '../../presence/in-view.ts';
import type { SearchRow } from './rows.ts';
import type { Found } from './run.ts';

/** So many rows are drawn with the list; the others when they come into view. */
const AT_ONCE = 12;

let elementCount = 0;

/** What was found, under its headers, with a highlight that the keys move. The box keeps the focus meanwhile. */
export class Results {
  private readonly list: HTMLElement;
  private readonly box: HTMLElement;
  private readonly inView: IntersectionObserver;
  private readonly rows = new WeakMap<Element, SearchRow>();
  private readonly elements = new WeakMap<SearchRow, HTMLElement>();
  private readonly items = new WeakMap<Element, LineContainer | undefined>();
  /** The rows that can be chosen, and then the buttons below the list. */
  private choices: HTMLElement[] = [];
  private current: HTMLElement | undefined;

  constructor(list: HTMLElement, box: HTMLElement, onTap: (row?: SearchRow) => void, signal: AbortSignal) {
    this.list = list;
    this.box = box;
    this.inView = new IntersectionObserver(
      (entries) =>
        entries.forEach(({ target, isIntersecting }) => isIntersecting && this.fill(target as HTMLElement)),
      { root: list, rootMargin: '50%' },
    );
    signal.addEventListener('abort', () => this.inView.disconnect());
    handleClick(list, ({ target }) => {
      const element = (target as Element).closest('.search-line, .list-header');
      if (element) onTap(this.rows.get(element));
    });
    const personOf = (element: Element) => {
      const contact = this.items.get(element)?.contentObject.contact;
      return typeof contact === 'object' && contact?.login ? contact : null;
    };
    watchInView(list, 'searchAll', personOf, signal);
    handleEvent(list, 'vorlpresence', (event) => {
      for (const element of list.children) this.items.get(element)?.onVorlPresence(event as PresenceEvent);
    });
  }

  get highlighted(): HTMLElement | undefined {
    return this.current;
  }

  get highlightedRow(): SearchRow | undefined {
    return this.current && this.rows.get(this.current);
  }

  /** The highlight stays on what it was on, as long as that is listed. */
  show(found: readonly Found[], buttons: readonly HTMLElement[]): void {
    const { current, highlightedRow } = this;
    this.inView.disconnect();
    const lines = found.flatMap(({ header, rows }) => [
      ...(header ? [Object.assign(ce('li', 'list-header', header), { role: 'presentation' })] : []),
      ...rows.map((row) => this.elementOf(row)),
    ]);
    const { scrollTop } = this.list;
    this.list.replaceChildren(...lines);
    this.list.scrollTop = scrollTop;
    for (const line of lines.slice(0, AT_ONCE)) this.fill(line);
    for (const line of lines.slice(AT_ONCE)) this.inView.observe(line);
    this.choices = [...lines.filter((line) => this.rows.get(line)?.select), ...buttons];
    const isSame = (choice: HTMLElement) =>
      highlightedRow ? this.rows.get(choice)?.key === highlightedRow.key : choice === current;
    this.highlight(this.choices.find(isSame));
  }

  private elementOf(row: SearchRow): HTMLElement {
    const known = this.elements.get(row);
    if (known) return known;
    const element = ce('li', row.makeItem ? 'search-line contact-row' : 'search-line search-message');
    element.id = `found-${++elementCount}`;
    element.role = row.select ? 'option' : 'presentation';
    if (row.message) createDiv(element, 'informative-text', row.message);
    this.elements.set(row, element);
    this.rows.set(element, row);
    return element;
  }

  private fill(element: HTMLElement): void {
    if (this.items.has(element)) return;
    this.items.set(element, undefined);
    try {
      const item = this.rows.get(element)?.makeItem?.();
      item?.createUI(element);
      this.items.set(element, item);
    } catch (error) {
      reportException(error);
    }
  }

  /** Beyond the first and the last lies the box. */
  move(way: 1 | -1): void {
    const places = [undefined, ...this.choices];
    this.highlight(places.at((places.indexOf(this.current) + way) % places.length));
    if (this.current === this.choices[0]) this.list.scrollTop = 0;
    else if (this.highlightedRow) this.current!.scrollIntoView({ block: 'nearest' });
  }

  /** For another text. */
  reset(): void {
    this.highlight(undefined);
    this.list.scrollTop = 0;
  }

  private highlight(element: HTMLElement | undefined): void {
    setClass(this.current, 'navHighlight', false);
    this.current = element;
    setClass(element, 'navHighlight', true);
    if (!element) return this.box.removeAttribute('aria-activedescendant');
    this.fill(element);
    this.box.setAttribute('aria-activedescendant', element.id);
  }
}
