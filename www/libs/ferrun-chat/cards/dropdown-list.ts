import { html, nothing, type PropertyValues } from 'lit';
import { classMap } from 'lit/directives/class-map.js';
import { changes } from '../../../app/core/input/late-press.ts';
import { BaseElement, define } from '../../elements/base.ts';
import { t } from '../services/texts.ts';
import { keepBeside } from '../ui-kit/placing.ts';
import { icon } from '../ui-kit/svg.ts';

/** Milliseconds after the last key, until typing starts afresh. */
const typingTime = 500;
const optionsInView = 6;

/** A button that opens a list. The options are keys of texts, and the event `selectedOption` tells the chosen one. */
export class DropdownList extends BaseElement {
  static override properties = {
    listData: { attribute: false },
    selectedIndex: { type: Number },
    prefix: {},
    dataE2E: {},
    disabled: { type: Boolean },
    isLabelItemized: { type: Boolean },
    isLabelVertical: { type: Boolean },
    ariaDescribedBy: {},
    responsive: { type: Boolean },
    containerBody: { type: Boolean },
    closeListBox: { attribute: false },
  };

  declare listData: readonly string[];
  /** The option that keys move on from; -1 for none. */
  declare selectedIndex: number;
  /** The button's text. */
  declare prefix: string;
  declare dataE2E: string;
  declare disabled?: boolean;
  declare isLabelItemized?: boolean;
  declare isLabelVertical?: boolean;
  declare ariaDescribedBy?: string;
  declare responsive?: boolean;
  /** The list lies over a backdrop, and a choice leaves it open. */
  declare containerBody?: boolean;
  /** Any change closes the list. */
  declare closeListBox?: unknown;

  #opened: AbortController | undefined;
  #typed = { text: '', time: -Infinity };

  constructor() {
    super();
    Object.assign(this, { listData: [], selectedIndex: -1, prefix: '', dataE2E: 'dropdown-list' });
    this.addEventListener('keydown', (event) => this.#takeKey(event));
  }

  get #button(): HTMLElement {
    return this.querySelector('button')!;
  }

  get #list(): HTMLElement {
    return this.querySelector('ul')!;
  }

  override connectedCallback(): void {
    super.connectedCallback();
    this.role = 'application';
  }

  override disconnectedCallback(): void {
    super.disconnectedCallback();
    if (this.#opened) this.#close();
  }

  protected override willUpdate(changed: PropertyValues): void {
    if (this.#opened && (changed.has('closeListBox') || this.disabled)) this.#close();
  }

  protected override render() {
    const isOpen = Boolean(this.#opened);
    const listClasses = {
      'vx-dropdown': true,
      scrollable: this.listData.length > optionsInView,
      'is-label-vertical': Boolean(this.isLabelVertical),
      'container-body': Boolean(this.containerBody),
      'responsive-position': Boolean(this.responsive),
    };
    const option = (key: string, index: number) =>
      html`<li
        id="${key}-${index}"
        role="option"
        tabindex="-1"
        aria-selected=${index === this.selectedIndex}
        data-e2e="${this.dataE2E}-${key}"
        @click=${() => this.#choose(index)}
      >
        ${t(key)}
      </li>`;
    return html`<button
        type="button"
        class="chat-ulmet-app-button primary-grey ${this.isLabelItemized ? 'is-label-itemized' : ''}"
        aria-haspopup="listbox"
        aria-expanded=${isOpen}
        aria-describedby=${this.ariaDescribedBy || nothing}
        data-e2e=${this.dataE2E}
        ?disabled=${this.disabled}
        @click=${() => (isOpen ? this.#close() : this.#open())}
        @focus=${() => this.emit('onButtonFocus')}
        @blur=${() => this.emit('onButtonBlur')}
      >
        ${this.prefix}${this.disabled ? nothing : icon('chevron-down-cx')}
      </button>
      ${isOpen && this.containerBody ? html`<div class="dropdown-backdrop" @click=${() => this.#close()}></div>` : nothing}
      <ul class=${classMap(listClasses)} role="listbox" popover="manual" aria-label=${this.prefix}>
        ${this.listData.map(option)}
      </ul>`;
  }

  #open(): void {
    if (!this.#opened) {
      const { signal } = (this.#opened = new AbortController());
      const closeOutside = (event: Event) => event.composedPath().includes(this) || this.#close();
      // Safari gives a pressed button no focus, and the keys would go elsewhere.
      this.#button.focus();
      this.#list.style.minWidth = `${this.#button.offsetWidth}px`;
      this.#list.showPopover();
      changes(this.#list);
      signal.addEventListener(
        'abort',
        keepBeside(this.#button, this.#list, { placements: ['bottom-start', 'top-start'] }),
      );
      document.addEventListener('click', closeOutside, { signal, capture: true });
      this.requestUpdate();
    }
    this.emit('listBoxOpened', true);
  }

  #close(): void {
    if (this.#opened) changes(this.#list);
    this.#opened?.abort();
    this.#opened = undefined;
    if (this.#list.matches(':focus-within')) this.#button.focus();
    if (this.#list.matches(':popover-open')) this.#list.hidePopover();
    this.selectedIndex = -1;
    this.requestUpdate();
    this.emit('listBoxOpened', false);
  }

  #moveTo(index: number): void {
    if (index < 0 || index >= this.listData.length) return;
    this.#open();
    this.selectedIndex = index;
    (this.#list.children[index] as HTMLElement).focus();
  }

  #choose(index: number): void {
    if (!this.containerBody) this.#close();
    this.selectedIndex = -1;
    this.emit('selectedOption', this.listData[index]);
  }

  #takeKey(event: KeyboardEvent): void {
    if (event.key === 'Tab' && this.#opened) return this.#close();
    const act = this.#actOf(event);
    if (!act || event.ctrlKey || event.metaKey || event.altKey) return;
    event.preventDefault();
    event.stopPropagation();
    act();
  }

  #actOf({ key, target, timeStamp }: KeyboardEvent): (() => void) | undefined {
    const focused = [...this.#list.children].indexOf(target as Element);
    const step = (by: number) => () => {
      if (!this.#opened) this.#open();
      this.#moveTo(this.selectedIndex + by);
    };
    if (key === 'ArrowDown') return step(1);
    if (key === 'ArrowUp') return step(-1);
    if (key === 'Home') return () => this.#moveTo(0);
    if (key === 'End') return () => this.#moveTo(this.listData.length - 1);
    if (key === 'Escape') return this.#opened && (() => this.#close());
    if (key === 'Enter') return focused < 0 ? undefined : () => this.#choose(focused);
    // On the button, a blank is a press.
    const isPrintable = [...key].length === 1 && (key !== ' ' || focused >= 0);
    return isPrintable ? () => this.#typeAhead(key, timeStamp) : undefined;
  }

  /** Moves to the next option that begins with what was typed; at the end it goes on at the top. */
  #typeAhead(key: string, time: number): void {
    const before = time - this.#typed.time < typingTime ? this.#typed.text : '';
    const text = before + key.toLowerCase();
    this.#typed = { text, time };
    const matches = [...this.listData.keys()].filter((at) =>
      t(this.listData[at]!).toLowerCase().startsWith(text),
    );
    this.#moveTo(matches.find((at) => at > this.selectedIndex) ?? matches[0] ?? -1);
  }
}

define('app-dropdown-list', DropdownList);
