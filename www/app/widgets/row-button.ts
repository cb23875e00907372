import { addClass, ce } from '../core/dom/elements.ts';
import { handleClick, handleEvent } from '../core/dom/events.ts';
import { changes } from '../core/input/late-press.ts';
import { Locale } from '../core/locale.ts';
import { iconElement } from './icon.ts';

/**
 * A button inside a list's option. To a screen reader an option is one thing, and a real button in it would be a stop
 * of the Tab key without a name or a place in the list. This one is reached from its row: see `enterRowButtons`.
 */
export function rowButton(className: string): HTMLElement {
  const button = rowStop(ce('div', className));
  button.role = 'button';
  handleEvent(button, 'keydown', (event) => {
    if (event.key !== 'Enter' && event.key !== ' ') return;
    event.preventDefault();
    event.stopPropagation();
    button.click();
  });
  return button;
}

/** Lets the keys reach an element inside an option: see `enterRowButtons`. */
export function rowStop(element: HTMLElement): HTMLElement {
  addClass(element, 'row-button');
  handleEvent(element, 'blur', () => element.removeAttribute('tabindex'));
  return element;
}

/** Makes the button a cross that takes somebody out of a list that is being put together. */
export function makeCross(button: HTMLElement, name: string | null, remove: () => void): void {
  button.ariaLabel = `${Locale.S.Remove.trim()} ${name ?? ''}`;
  button.append(iconElement('close'));
  handleClick(button, () => {
    const list = button.closest('li, [role=option]')?.parentElement;
    if (list) changes(list, { isNext: true });
    remove();
  });
}

/** The cross of a list's option. The focus stays in the list. */
export function rowCross(name: string | null, remove: () => void): HTMLElement {
  const cross = rowButton('header-btn');
  makeCross(cross, name, () => {
    const row = cross.closest('[role=option]');
    const neighbour = row?.nextElementSibling ?? row?.previousElementSibling;
    if (row?.matches(':focus-within') && neighbour instanceof HTMLElement) neighbour.focus();
    remove();
  });
  return cross;
}

/** Tab and the side arrows lead from a row through its buttons and back. Answers whether the key has led anywhere. */
export function enterRowButtons(row: HTMLElement, { key, shiftKey, target }: KeyboardEvent): boolean {
  const step = { ArrowRight: 1, ArrowLeft: -1, Tab: shiftKey ? -1 : 1 }[key];
  if (!step) return false;
  const buttons = [...row.querySelectorAll<HTMLElement>('.row-button')].filter((each) => each.offsetParent);
  const stops = [row, ...buttons];
  const at = stops.indexOf(target as HTMLElement);
  const next = at < 0 ? undefined : stops[at + step];
  if (!next) return false;
  next.tabIndex = -1;
  next.focus();
  return true;
}
