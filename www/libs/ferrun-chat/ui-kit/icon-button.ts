import { html, nothing } from 'lit';
import { t } from '../services/texts.ts';

interface Extras {
  /** Its `data-e2e`. */
  marker?: string;
  /** Whether the button does nothing now, but stays within reach of the keyboard, and keeps the focus. */
  isIdle?: boolean;
  isDisabled?: boolean;
}

/** A button whose text is its tooltip and its accessible name. */
export const iconButton = (
  picture: unknown,
  textKey: string,
  press: (event: MouseEvent) => unknown,
  { marker, isIdle, isDisabled }: Extras = {},
) =>
  html`<button
    type="button"
    class="vx-icon-button"
    aria-label=${t(textKey)}
    aria-disabled=${isIdle || nothing}
    data-tooltip=${t(textKey)}
    data-e2e=${marker ?? nothing}
    ?disabled=${isDisabled}
    @click=${press}
  >
    ${picture}
  </button>`;
