import { html } from 'lit';
import type { IconName } from '../../ui-kit/icon-names.ts';
import { icon } from '../../ui-kit/svg.ts';

export const iconButton = (
  picture: IconName,
  label: string,
  press: (event: MouseEvent) => unknown,
  isDisabled = false,
) =>
  html`<button
    type="button"
    class="vx-icon-button"
    aria-label=${label}
    data-tooltip=${label}
    ?disabled=${isDisabled}
    @click=${press}
  >
    ${icon(picture)}
  </button>`;
