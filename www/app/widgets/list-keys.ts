import { handleEvent } from '../core/dom/events.ts';
import { enterRowButtons } from './row-button.ts';

/**
 * Makes a list one stop of the Tab key: arrows, Home and End go through its rows, Enter and the space bar press
 * them. In menus the last row is followed by the first; tabs lie side by side.
 */
export function installListKeys(list: HTMLElement): void {
  const isRow = (target: EventTarget | null): target is HTMLElement =>
    target instanceof HTMLElement && target.parentElement === list;
  list.tabIndex = 0;
  handleEvent(list, 'keydown', (event) => {
    const row = rowOf(list, event.target as Element);
    if (!row) return;
    if (enterRowButtons(row, event)) return event.preventDefault();
    const next = nextRow(list, row, event.key);
    const isPress = row === event.target && (event.key === 'Enter' || event.key === ' ');
    if (!next && !isPress) return;
    event.preventDefault();
    event.stopPropagation();
    if (next) next.focus();
    else row.click();
  });
  // The list passes its tab stop on to the focused row. Without any stop, browsers would make the scrolling element
  // around it one.
  handleEvent(list, 'focusin', ({ target }) => {
    list.tabIndex = target === list ? 0 : -1;
    if (target === list) startRow(list)?.focus();
    else if (isRow(target)) target.tabIndex = 0;
  });
  handleEvent(list, 'focusout', ({ target, relatedTarget }) => {
    if (isRow(target)) target.tabIndex = -1;
    if (!list.contains(relatedTarget as Node | null)) list.tabIndex = 0;
  });
  // Firefox sends no `focusout` when the focused row is removed.
  new MutationObserver(() => {
    if (!list.contains(document.activeElement)) list.tabIndex = 0;
  }).observe(list, { childList: true });
}

/** Where the keyboard enters a list. */
export function startRow(list: HTMLElement): HTMLElement | null {
  return list.querySelector<HTMLElement>(':scope > .selected') ?? reachable(list.firstElementChild, true);
}

function rowOf(list: HTMLElement, element: Element | null): HTMLElement | null {
  while (element && element.parentElement !== list) element = element.parentElement;
  return element as HTMLElement | null;
}

function nextRow(list: HTMLElement, row: Element, key: string): HTMLElement | null {
  const [back, forward] = list.role === 'tablist' ? ['ArrowLeft', 'ArrowRight'] : ['ArrowUp', 'ArrowDown'];
  const wraps = list.role === 'menu';
  const first = () => reachable(list.firstElementChild, true);
  const last = () => reachable(list.lastElementChild, false);
  if (key === 'Home') return first();
  if (key === 'End') return last();
  if (key === forward) return reachable(row.nextElementSibling, true) ?? (wraps ? first() : null);
  if (key === back) return reachable(row.previousElementSibling, false) ?? (wraps ? last() : null);
  return null;
}

/** The next row that can be reached. Hidden rows and headings are passed over. */
function reachable(row: Element | null, forward: boolean): HTMLElement | null {
  while (row && (!row.hasAttribute('tabindex') || !(row as HTMLElement).offsetParent)) {
    row = forward ? row.nextElementSibling : row.previousElementSibling;
  }
  return row as HTMLElement | null;
}
