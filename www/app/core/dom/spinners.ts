import { addClass, createDiv, toggleClasses } from './elements.ts';
import { LOG } from '../log.ts';

/** Turns the places that a frame keeps for spinners into spinners. */
export function initSpinners(root: Element): void {
  for (const element of root.querySelectorAll('.spinner-uninit')) {
    addBars(element);
    toggleClasses(element, true, 'spinner', 'spinner-uninit');
  }
}

export function addSpinner(parent: Element, absolute = false, className = ''): HTMLElement {
  LOG.d('ViewUtils', 'Add Spinner');
  const spinner = createDiv(parent, 'spinner spinner-visible');
  addClass(spinner, className);
  if (absolute) addClass(spinner, 'spinner-abs');
  addBars(spinner);
  return spinner;
}

export function removeSpinner(spinner: Element | null | undefined): void {
  LOG.d('ViewUtils', 'Remove Spinner');
  spinner?.remove();
}

function addBars(spinner: Element): void {
  for (let bar = 1; bar <= 5; bar++) createDiv(spinner, `rect${bar}`);
}
