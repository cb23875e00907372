import { html, nothing } from 'lit';
import { live } from 'lit/directives/live.js';
import { styleMap } from 'lit/directives/style-map.js';
import { BaseElement, define } from '../../elements/base.ts';
import type { HeaderButton } from '../records/config.ts';
import { t } from '../services/texts.ts';
import { icon, rem } from './svg.ts';
import { isComposing } from '../../../app/core/input/composing.ts';

const searchDelay = 1000;

/** The bar above a conversation. It raises `onButtonClick`, `searchChange` and, once typing rests, `onSearch`. */
class VxHeader extends BaseElement {
  static override properties = {
    fontSize: {},
    headerHeight: {},
    iconSize: {},
    title: { attribute: false },
    showBackButton: { type: Boolean },
    showSearch: { type: Boolean },
    search: {},
    buttons: { attribute: false },
    buttonTooltipPlacement: {},
  };

  declare fontSize?: number | string;
  declare headerHeight?: number | string;
  declare iconSize?: number | string;
  declare title: string;
  declare showBackButton?: boolean;
  declare showSearch?: boolean;
  declare search?: string;
  declare buttons?: readonly HeaderButton[];
  declare buttonTooltipPlacement?: string;
  #resting?: ReturnType<typeof setTimeout>;

  /** Forgets a search that waits for the typing to rest. */
  cancelSearch(): void {
    clearTimeout(this.#resting);
  }

  protected override gone(): void {
    this.cancelSearch();
  }

  protected override render() {
    const sizes = {
      height: rem(this.headerHeight || 63),
      fontSize: rem(this.fontSize || 16),
      '--icon-size': rem(this.iconSize || 23),
    };
    const back = { id: 'back', tooltip: t('wz_catalogue.back'), iconName: 'back' };
    return html`<div class="vx-header" style=${styleMap(sizes)}>
      ${this.showBackButton ? this.#button(back) : nothing}
      <h2 data-tooltip=${this.title ?? nothing} data-tooltip-placement="bottom-start">${this.title}</h2>
      ${this.showSearch ? this.#searchBox() : nothing} ${this.buttons?.map((button) => this.#button(button))}
    </div>`;
  }

  #button({ id, tooltip, iconName, fileSrc, customColors, disabled }: HeaderButton) {
    return html`<button
      type="button"
      class="vx-icon-button ${disabled ? 'disabled' : ''}"
      aria-label=${tooltip}
      data-tooltip=${tooltip}
      data-tooltip-placement=${this.buttonTooltipPlacement ?? 'top left bottom'}
      ?disabled=${disabled}
      @click=${() => this.emit('onButtonClick', id)}
    >
      <vx-svg
        .iconName=${iconName}
        .fileSrc=${fileSrc}
        .fillColor=${customColors ? undefined : 'currentcolor'}
      ></vx-svg>
    </button>`;
  }

  #searchBox() {
    const label = t('wz_catalogue.search');
    return html`<label class="vx-search">
      <span @click=${() => this.search?.trim() && this.#searchNow()}>${icon('search')}</span>
      <input
        type="search"
        name="search"
        autocomplete="off"
        aria-label=${label}
        placeholder=${label}
        .value=${live(this.search ?? '')}
        @input=${this.#typed}
        @keydown=${(event: KeyboardEvent) => event.key === 'Enter' && !isComposing(event) && this.#searchNow()}
      />
    </label>`;
  }

  #typed = ({ target }: Event): void => {
    this.search = (target as HTMLInputElement).value;
    this.emit('searchChange', this.search);
    this.cancelSearch();
    this.#resting = setTimeout(() => this.#searchNow(), searchDelay);
  };

  #searchNow(): void {
    this.cancelSearch();
    this.emit('onSearch', this.search?.trim() ? this.search : '');
  }
}

define('vx-header', VxHeader);

declare global {
  interface HTMLElementTagNameMap {
    'vx-header': VxHeader;
  }
}
