import { kivo } from '../kivo.ts';
import { LOG } from '../log.ts';

type Absent = null | undefined;

export function ce<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  className?: string | null,
  text?: string | null,
  parent?: Node | null,
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag);
  if (element instanceof HTMLAnchorElement) element.href = '#';
  if (className) element.className = className;
  if (text) element.textContent = text;
  parent?.appendChild(element);
  return element;
}

export function createElement<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  parent?: Node | null,
  className?: string | null,
  text?: string | null,
): HTMLElementTagNameMap[Tag] {
  return ce(tag, className, text, parent);
}

export function createDiv(
  parent?: Node | null,
  className?: string | null,
  text?: string | null,
): HTMLDivElement {
  return ce('div', className, text, parent);
}

export function ct(text: string, parent?: Node | null, lineBreak = false): Text {
  const node = document.createTextNode(text);
  parent?.appendChild(node);
  if (lineBreak) parent?.appendChild(document.createElement('br'));
  return node;
}

export function ac(parent: Node, ...children: Node[]): void {
  for (const child of children) parent.appendChild(child);
}

export function removeAllChildren(element: Element | Absent): void {
  element?.replaceChildren();
}

/** Gives the element the window's size. */
export function setWrapperSize(element: HTMLElement): void {
  element.style.width = px(kivo.v.w);
  element.style.height = px(kivo.v.h);
}

/** The element's place in the window by its layout, without transforms: a page that slides in has its final place. */
export function clientRect(element: HTMLElement): {
  left: number;
  top: number;
  width: number;
  height: number;
} {
  let left = 0;
  let top = 0;
  for (let box: Element | null = element; box instanceof HTMLElement; box = box.offsetParent) {
    left += box.offsetLeft;
    top += box.offsetTop;
  }
  const root = element.ownerDocument.documentElement;
  for (let parent = element.parentElement; parent && parent !== root; parent = parent.parentElement) {
    left -= parent.scrollLeft;
    top -= parent.scrollTop;
  }
  return { left, top, width: element.offsetWidth, height: element.offsetHeight };
}

export function px(size: number): string {
  return `${Math.round(size)}px`;
}

export function hasClass(element: Element | Absent, className: string): boolean {
  return Boolean(element?.classList.contains(className));
}

export function addClass(element: Element | Absent, className: string): void {
  element?.classList.add(...namesIn(className));
}

export function removeClass(element: Element | Absent, className: string): void {
  element?.classList.remove(...namesIn(className));
}

export function setClass(element: Element | Absent, className: string, on: unknown): void {
  if (on) addClass(element, className);
  else removeClass(element, className);
}

export function toggleClasses(element: Element | Absent, on: unknown, whenOn: string, whenOff: string): void {
  removeClass(element, on ? whenOff : whenOn);
  addClass(element, on ? whenOn : whenOff);
}

/** Of these classes, keeps only the one at the index. */
export function toggleClassesMulti(
  element: Element | Absent,
  index: number,
  classNames: readonly string[],
): void {
  for (const name of classNames) removeClass(element, name);
  addClass(element, classNames[index] ?? '');
}

/** Splits a text into class names. `classList` refuses empty names and names with blanks, and callers pass either. */
function namesIn(className: string): string[] {
  return className.split(/\s+/).filter(Boolean);
}

/** The element's own tag, as log lines show it. */
export function getElementLogName(element: Element): string {
  const tag = element.tagName.toLowerCase();
  const attributes = Array.from(element.attributes, ({ name, value }) => ` ${name}="${value}"`).join('');
  return `<${tag}${attributes}>...</${tag}>`;
}

/** Makes the Windows desktop shell paint the element again. */
export function redrawElement(element: HTMLElement): void {
  LOG.i('utils', `redrawElement(${getElementLogName(element)})`);
  element.style.transform = 'rotate(360deg)';
  setTimeout(() => (element.style.transform = ''), 1000);
}
