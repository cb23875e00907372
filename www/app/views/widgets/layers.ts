import { METRICS } from '../../core/metrics.ts';

/** What lies on top of everything, and what to do when the dialog around it goes: it may move out and stay. */
const floating = new Map<HTMLElement, 'stay' | (() => void)>();

/**
 * Shows an element on top of everything else. It goes into the newest open dialog, since nothing outside a dialog
 * gets clicks, else into the body.
 */
export function showOnTop(element: HTMLElement, whenDialogGoes: 'stay' | (() => void)): void {
  floating.set(element, whenDialogGoes);
  element.popover = 'manual';
  newestDialog().append(element);
  element.showPopover();
}

export function removeFromTop(element: HTMLElement): void {
  floating.delete(element);
  element.remove();
}

function newestDialog(): HTMLElement {
  return [...document.querySelectorAll<HTMLElement>('dialog:modal')].at(-1) ?? document.body;
}

let named = 0;

/** Has screen readers read the other elements when they come to this one. */
export function nameBy(element: Element, title: Element, text?: Element): void {
  for (const part of [title, text]) if (part) part.id ||= `name-${++named}`;
  element.setAttribute('aria-labelledby', title.id);
  if (text) element.setAttribute('aria-describedby', text.id);
}

/** A layer over the whole window that takes all input until it is closed. */
export interface ModalLayer {
  readonly element: HTMLDialogElement;
  close(): void;
}

/** The Escape key, or a phone's back gesture, only asks: what it closes is up to the caller. */
export function openModal(className: string, onEscape: () => void): ModalLayer {
  const element = document.createElement('dialog');
  element.className = className;
  const focused = document.activeElement;
  // A focused field would keep the soft keyboard open.
  if (focused instanceof HTMLElement) focused.blur();
  document.body.append(element);
  element.showModal();

  let isOpen = true;
  element.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' || event.defaultPrevented) return;
    event.preventDefault();
    onEscape();
  });
  element.addEventListener('cancel', (event) => {
    if (event.target !== element) return;
    event.preventDefault();
    onEscape();
  });
  // Browsers close a dialog without asking when Escape comes again and again.
  element.addEventListener('close', () => isOpen && element.isConnected && element.showModal());

  return {
    element,
    close() {
      if (!isOpen) return;
      isOpen = false;
      const orphans = [...floating].filter(([inside]) => element.contains(inside));
      element.close();
      element.remove();
      for (const [orphan, whenDialogGoes] of orphans) {
        if (whenDialogGoes === 'stay') showOnTop(orphan, 'stay');
        else whenDialogGoes();
      }
      if (METRICS.STATIC_LAYOUT && focused instanceof HTMLElement) focused.focus({ preventScroll: true });
    },
  };
}
