import { html, nothing } from 'lit';
import { fitsMessage } from '../../../app/core/dom/pixels.ts';

interface Picture {
  /** Undefined while the picture is on its way. Its place is held. */
  source: string | undefined;
  label: string;
  name?: string | undefined;
  /** Opens the picture. Undefined where it can't be opened. */
  open: (() => void) | undefined;
  fail(): void;
}

/** A picture in a message. The browser turns a photo upright by itself. */
export function picture({ source, label, name, open, fail }: Picture) {
  const settle = ({ target }: Event) => {
    const image = target as HTMLImageElement;
    if (!fitsMessage(image)) fail();
    else image.parentElement!.classList.remove('loading-image');
  };
  return html`<button
    type="button"
    class="image-message loading-image"
    aria-label=${label}
    ?disabled=${!open}
    @click=${() => open?.()}
  >
    ${
      source
        ? html`<img
            alt=""
            referrerpolicy="no-referrer"
            decoding="async"
            data-image-name=${name ?? nothing}
            src=${source}
            @load=${settle}
            @error=${fail}
          />`
        : nothing
    }
  </button>`;
}
