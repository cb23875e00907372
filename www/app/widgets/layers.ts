import { METRICS } from '../core/view/metrics.ts';
import { focusHolder } from './row-button.ts';

/** What lies on top of everything, and what to do when the dialog around it goes: it may move out and stay. */
const floating = new Map<HTMLElement, 'stay' | (() => void)>();
/** What had the focus when a layer came. */
const origins = new WeakMap<Element, Element | null>();
/** The open menus that have left the focus where it was. */
const unfocused = new Set<HTMLElement>();

/**
 * Shows an element on top of everything else. It goes into the newest open dialog, since nothing outside a dialog
 * gets clicks, else into the body.
 */
export function showOnTop(element: HTMLElement, whenDialogGoes: 'stay' | (() => void)): void {
  floating.set(element, whenDialogGoes);
  origins.set(element, document.activeElement);
  element.popover = 'manual';
  newestDialog().append(element);
  element.showPopover();
}

export function removeFromTop(element: HTMLElement): void {
  floating.delete(element);
  unfocused.delete(element);
  const hadFocus = element.contains(document.activeElement);
  element.remove();
  if (hadFocus) focusAgain(origins.get(element));
}

/** On phones the focus stays, and with it the soft keyboard: of a hardware keyboard, the menu gets only Escape. */
export function giveKeysTo(layer: HTMLElement, panel: HTMLElement): void {
  if (METRICS.STATIC_LAYOUT) return panel.focus({ preventScroll: true });
  unfocused.add(layer);
  window.addEventListener('keydown', passEscapeOn, { capture: true });
}

function passEscapeOn(event: KeyboardEvent): void {
  const layer = [...unfocused].at(-1);
  if (event.key !== 'Escape' || layer?.parentElement !== newestDialog()) return;
  // A layer that has the focus hears the key by itself.
  if (event.target instanceof Element && event.target.closest('[popover]')) return;
  event.preventDefault();
  event.stopPropagation();
  layer.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', cancelable: true }));
}

/** Where the user was, or where the layer had come from in which they were. On phones it would open the keyboard. */
function focusAgain(origin: Element | null | undefined): void {
  const element = focusHolder(origin);
  if (!METRICS.STATIC_LAYOUT || !(element instanceof HTMLElement)) return;
  if (element.isConnected) element.focus({ preventScroll: true });
  else focusAgain(origins.get(element.closest('[popover]') ?? element));
}

/** For a layer that covers the page and is no dialog: its last stop of the Tab key is followed by its first. */
export function keepTabIn(layer: HTMLElement, event: KeyboardEvent): void {
  const stops = [...layer.querySelectorAll<HTMLElement>('*')].filter(
    (each) => each.tabIndex >= 0 && each.offsetParent && !each.matches(':disabled'),
  );
  const way = event.shiftKey ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING;
  if (stops.some((stop) => (event.target as Node).compareDocumentPosition(stop) & way)) return;
  event.preventDefault();
  stops.at(event.shiftKey ? -1 : 0)?.focus();
}

export function newestDialog(): HTMLElement {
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
      focusAgain(focused);
    },
  };
}
