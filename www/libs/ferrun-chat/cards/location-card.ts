import { html, nothing } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import type { Place } from '../message-item/content/links.ts';
import { maps } from '../services/maps.ts';
import { t } from '../services/texts.ts';
import { icon } from '../ui-kit/svg.ts';

const zoom = 15;

interface LocationOptions {
  isMine: boolean;
  isOffline?: boolean | undefined;
  /** Loads the map. Given while that waits for a press, as a long run of places must not load one each. */
  show?: (() => void) | undefined;
}

export function locationCard(place: Place, { isMine, isOffline, show }: LocationOptions) {
  const heldBack = () =>
    html`<button type="button" class="map-tile click-to-show" @click=${show}>
      <span class="map-label">${icon('icon-location')} ${t('wz_chat.clickToShowLocation')}</span>
    </button>`;
  return html`<app-location-card>
    ${show ? heldBack() : map(place, isOffline)}
    <div class="location-caption ${isMine ? 'my-content' : ''}">${t('wz_chat.sharedALocation')}</div>
  </app-location-card>`;
}

/** Shows a map. Until it has come, and where there is none, a drawn tile holds the pin and the coordinates. */
export function map(place: Place, isOffline: boolean | undefined) {
  const coordinates = `${place.latitude.toFixed(5)}, ${place.longitude.toFixed(5)}`;
  const address = isOffline ? undefined : maps.frameFor(place, zoom);
  const frame = html`<iframe
    class="map-frame"
    title=${coordinates}
    tabindex="-1"
    loading="lazy"
    allowfullscreen
    src=${address}
  ></iframe>`;
  // A new frame for each place: one whose address changes only after the "#" would not load again.
  return html`<div class="map-tile">
    <span class="map-pin"></span><span class="map-label">${coordinates}</span>
    ${address ? keyed(address, frame) : nothing}
  </div>`;
}
