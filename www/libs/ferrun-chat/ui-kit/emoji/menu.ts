import { html } from 'lit';
import { t } from '../../services/texts.ts';
import { Dropdown } from '../dropdown.ts';
import { icon } from '../svg.ts';
import type { EmojiPick } from './entry.ts';
import { EmojiPicker } from './picker.ts';

interface MenuOwner {
  /** The element that takes the emoji. It must stay in view, with what lies around it. */
  field: HTMLElement;
  hasPictures(): boolean;
  pick(emoji: EmojiPick): void;
  redraw(): void;
}

/** The emoji button with its picker, which is made when it is first opened. */
export class EmojiMenu {
  readonly dropdown = new Dropdown('emoji-dropdown', (isOpen) => this.#changed(isOpen));
  #owner: MenuOwner;
  #picker: EmojiPicker | undefined;

  constructor(owner: MenuOwner) {
    this.#owner = owner;
  }

  template(isDisabled = false) {
    const { dropdown } = this;
    const label = t('wz_chat.sendEmoji');
    return html`<button
        type="button"
        class="vx-icon-button"
        aria-label=${label}
        data-tooltip=${label}
        aria-haspopup="dialog"
        aria-expanded=${dropdown.isOpen}
        ?disabled=${isDisabled}
        @click=${({ currentTarget }: Event) =>
          dropdown.toggle(currentTarget as HTMLElement, this.#owner.field.parentElement ?? undefined)}
      >
        ${icon('smiley')}</button
      >${dropdown.panel}`;
  }

  #changed(isOpen: boolean): void {
    const picker = (this.#picker ??= this.#newPicker());
    picker.enableTwemoji = this.#owner.hasPictures();
    picker.searchString = '';
    const hasKeys = matchMedia('(pointer: fine)').matches;
    if (isOpen) void picker.open(hasKeys);
    // The screen's keyboard is kept closed: it would cover the text, and open with each emoji that is picked.
    if (!hasKeys) this.#owner.field.inputMode = isOpen ? 'none' : '';
    this.#owner.redraw();
  }

  #newPicker(): EmojiPicker {
    const picker = this.dropdown.panel.appendChild(new EmojiPicker());
    picker.addEventListener('emojiOutput', (event) =>
      this.#owner.pick((event as CustomEvent<EmojiPick>).detail),
    );
    return picker;
  }
}
