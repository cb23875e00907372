import { html, nothing, type PropertyValues } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { styleMap } from 'lit/directives/style-map.js';
import { hideUntilKnown, showUnlessTooLarge } from '../../../app/core/dom/pixels.ts';
import { BaseElement, define } from '../../elements/base.ts';
import { rem } from './svg.ts';
import { getAvatarClassById, getInitials } from './user-util.ts';

/** The id's last digits, as the ids of one account often begin alike. */
const endOf = (id = '') => String(Number.parseInt(id.slice(-4), 16));

/** A person's picture over their initials. It is as large as `--avatar` says. */
class VxAvatar extends BaseElement {
  static override properties = {
    userId: {},
    name: {},
    imgSrc: {},
    initialsPixelFontSize: {},
    ucPresence: {},
    useCxPresence: { type: Boolean },
    broken: { state: true },
  };

  declare userId?: string;
  declare name?: string;
  declare imgSrc?: string;
  declare initialsPixelFontSize?: number;
  declare ucPresence?: 'Available' | 'Busy' | 'Away' | 'DoNotDisturb' | 'Offline';
  declare useCxPresence?: boolean;
  /** The address that failed to load. */
  declare private broken?: string;

  #tryAgain = () => (this.broken = undefined);

  /** Shows the initials until the network is back: it may be what has failed. */
  #showInitials(imgSrc?: string): void {
    this.broken = imgSrc;
    window.addEventListener('online', this.#tryAgain, { once: true });
  }

  protected override updated(changed: PropertyValues): void {
    const picture = this.querySelector('img');
    if (picture && (changed.has('imgSrc') || changed.has('broken'))) hideUntilKnown(picture);
  }

  protected override gone(): void {
    window.removeEventListener('online', this.#tryAgain);
  }

  protected override render() {
    const { imgSrc, initialsPixelFontSize: size, ucPresence } = this;
    const showInitials = () => this.#showInitials(imgSrc);
    // A new image element for each address: the error of the last one may still come.
    const picture = () =>
      keyed(
        imgSrc,
        html`<img
          alt=""
          loading="lazy"
          referrerpolicy="no-referrer"
          src=${imgSrc!}
          @load=${({ target }: Event) => showUnlessTooLarge(target as HTMLImageElement, showInitials)}
          @error=${showInitials}
        />`,
      );
    return html`<span
      class="${getAvatarClassById(endOf(this.userId), true)} ${this.useCxPresence ? 'presence-cx' : ''}"
      style=${styleMap({ fontSize: size ? `calc(${rem(size)} / var(--text-scale, 1))` : undefined })}
      data-presence=${ucPresence ?? nothing}
      aria-hidden="true"
      @contextmenu=${(event: Event) => this.emit('onContextMenu', event)}
      @mouseenter=${(event: Event) => this.emit('onMouseEnter', event)}
      @mouseleave=${(event: Event) => this.emit('onMouseLeave', event)}
      >${imgSrc && imgSrc !== this.broken ? picture() : getInitials(this.name ?? '')}</span
    >`;
  }
}

define('vx-avatar', VxAvatar);
