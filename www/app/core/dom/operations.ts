import * as elements from './elements.ts';
import { evCoords, handleClick, handleEvent, unhandleEvent } from './events.ts';
import { scrolling } from './scrolling.ts';

type TemplateBuilder = (into: DocumentFragment, data: never) => unknown;

/** Named element builders that hosts bring; on the window as `templates`. */
export const templateBuilders: Record<string, TemplateBuilder> = {};

type Cell = HTMLTableCellElement;

/** The screens' short operations on elements, as members of `kivo`. */
export const domOperations = {
  ce: elements.ce,
  ct: elements.ct,
  ac: elements.ac,
  addClass: elements.addClass,
  removeClass: elements.removeClass,
  hasClass: elements.hasClass,
  setClass: elements.setClass,
  toggleClasses: elements.toggleClasses,
  toggleClassesMulti: elements.toggleClassesMulti,
  setWrapperSize: elements.setWrapperSize,
  removeAllChildren: elements.removeAllChildren,
  clientRect: elements.clientRect,
  px: elements.px,
  scrolling,

  toggleClass(element: Element, className: string): void {
    elements.setClass(element, className, !elements.hasClass(element, className));
  },

  /** The first descendant with the tag. */
  child(element: Element, tag: string): Element | null {
    return element.getElementsByTagName(tag)[0] ?? null;
  },

  /** The nearest ancestor with the tag. */
  parent(element: Element, tag: string, includeSelf = false): Element | null {
    let candidate = includeSelf ? element : element.parentElement;
    while (candidate && candidate.tagName !== tag.toUpperCase()) candidate = candidate.parentElement;
    return candidate;
  },

  replaceElement(element: Element, old: Element): void {
    old.replaceWith(element);
  },

  /** Appends a row; `fill` gets each of its cells. */
  tr(
    count: number,
    table: Element,
    fill: (cell: Cell, index: number) => void,
    header = false,
  ): HTMLTableRowElement {
    const { row, cells } = domOperations.trall(count, table, header);
    cells.forEach((cell, index) => fill(cell, index));
    return row;
  },
  trall(count: number, table: Element, header = false): { row: HTMLTableRowElement; cells: Cell[] } {
    const row = elements.ce('tr', '', '', table);
    const cells = Array.from({ length: count }, () => elements.ce(header ? 'th' : 'td', '', '', row));
    return { row, cells };
  },
  tra(count: number, table: Element, header = false): Cell[] {
    return domOperations.trall(count, table, header).cells;
  },

  a(className?: string, text?: string, parent?: Node): HTMLAnchorElement {
    return elements.ce('a', className, text, parent);
  },

  clearFocus(): void {
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  },

  id(id: string): HTMLElement | null {
    console.log('***** kivo.id has now been retired! Consider view.id instead *****');
    return document.getElementById(id);
  },

  /** Appends what the named builder makes of the data, and returns the builder's result. */
  template(name: string, parent: Node, data?: unknown): unknown {
    if (!Object.hasOwn(templateBuilders, name)) {
      console.log(`********* kivo.template: missing template function: ${name} *********`);
      return undefined;
    }
    const fragment = document.createDocumentFragment();
    const result = templateBuilders[name]!(fragment, data as never);
    parent.appendChild(fragment);
    return result;
  },

  setInputFieldValue(input: HTMLInputElement | null, value: string | null | undefined): void {
    if (input && value != null) input.value = value;
  },
  getInputFieldValue(input: HTMLInputElement | null, escape = false): string {
    const value = input?.value ?? '';
    return escape ? value.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`) : value;
  },
};

export type DomOperations = typeof domOperations;

/** An object that handles the presses of elements registered for it. */
interface ClickReceiver {
  handleClick(event: Event): void;
}

/** The operations for events, as globals. */
export const eventOperations = {
  handleEvent,
  unhandleEvent,
  handleClick,
  evCoords,

  handleButton(
    target: HTMLElement,
    handler: (event: Event) => void,
    capture = false,
  ): ReturnType<typeof handleEvent> {
    elements.addClass(target, 'kivo_pointer');
    return handleEvent(target, 'tap', handler, capture);
  },
  registerClickHandler(target: HTMLElement, receiver: ClickReceiver): void {
    handleClick(target, (event) => receiver.handleClick(event));
  },
  registerTapHandler(target: HTMLElement, receiver: ClickReceiver): ReturnType<typeof handleEvent> {
    return handleEvent(target, 'tap', (event) => receiver.handleClick(event));
  },
};
