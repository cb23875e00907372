import { build } from '../../../app/core/build.ts';
import type { Place } from '../message-item/content/links.ts';
import { t } from './texts.ts';

/** Where cards get their maps from: the map's own page, in a frame. */
export const maps = {
  /** The address of a page that shows the place with its pin. None without a map service or its key. */
  frameFor({ latitude, longitude }: Place, zoom: number): string | undefined {
    const { tiles, key, credit } = build.settings.maps;
    if (!tiles || !key) return undefined;
    const given = new URLSearchParams({
      tiles,
      key,
      credit,
      lat: String(latitude),
      lng: String(longitude),
      zoom: String(zoom),
      zoomIn: t('wz_chat.zoomIn'),
      zoomOut: t('wz_chat.zoomOut'),
      fullScreen: t('wz_chat.fullScreen'),
    });
    window.addEventListener('message', revealMap);
    return `html/controls/mapsiframe.html#${given}`;
  },
};

/** Shows a map's frame once it reports content: its script or tiles may fail to load. */
function revealMap(event: MessageEvent): void {
  if (event.data?.message !== 'mapdrawn') return;
  for (const frame of document.querySelectorAll<HTMLIFrameElement>('iframe.map-frame'))
    if (frame.contentWindow === event.source) frame.classList.add('map-drawn');
}
