import { ce, createDiv } from '../../www/app/core/dom/elements.ts';
import { handleClick } from '../../www/app/core/dom/events.ts';

/** Adds a section to the stage, and gives the element for its content. */
export function section(stage: HTMLElement, title: string, note = ''): HTMLElement {
  const element = ce('section', 'gallery-section', '', stage);
  ce('h3', '', title, element);
  if (note) ce('p', '', note, element);
  return createDiv(element, 'gallery-row');
}

/** A button that opens something. */
export function opener(parent: HTMLElement, label: string, open: () => void): HTMLButtonElement {
  const button = ce('button', 'button', label, parent);
  button.type = 'button';
  handleClick(button, open);
  return button;
}
