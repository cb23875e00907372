import { changes } from '../../../app/core/input/late-press.ts';
import { keepBeside } from './placing.ts';

/**
 * A panel above its button, or above the element that the button belongs to. A press elsewhere closes it. Its owner
 * passes Escape on to `takesKey`.
 */
export class Dropdown {
  /** The panel's element. The owner puts it into the page, and fills it. */
  readonly panel = Object.assign(document.createElement('div'), { popover: 'manual', role: 'dialog' });
  #opened: AbortController | undefined;
  #changed: (isOpen: boolean) => void;

  constructor(className: string, changed: (isOpen: boolean) => void) {
    this.panel.className = `vx-dropdown ${className}`;
    this.#changed = changed;
  }

  get isOpen(): boolean {
    return Boolean(this.#opened);
  }

  toggle(button: HTMLElement, anchor = button): void {
    if (this.isOpen) return this.close();
    const { panel } = this;
    const { signal } = (this.#opened = new AbortController());
    const closeOutside = (event: Event) => {
      const path = event.composedPath();
      if (!path.includes(panel) && !path.includes(button)) this.close();
    };
    panel.ariaLabel = button.ariaLabel;
    panel.showPopover();
    changes(panel);
    const placing = { placements: ['top-end', 'bottom-end'], gap: 8, staysInside: true } as const;
    signal.addEventListener('abort', keepBeside(anchor, panel, placing));
    signal.addEventListener('abort', () => panel.matches(':focus-within') && button.focus());
    document.addEventListener('pointerdown', closeOutside, { signal, capture: true });
    this.#changed(true);
  }

  close(): void {
    if (!this.#opened) return;
    changes(this.panel);
    this.#opened.abort();
    this.#opened = undefined;
    if (this.panel.matches(':popover-open')) this.panel.hidePopover();
    this.#changed(false);
  }

  takesKey(event: KeyboardEvent): boolean {
    if (event.key !== 'Escape' || !this.isOpen) return false;
    event.preventDefault();
    event.stopPropagation();
    this.close();
    return true;
  }
}
