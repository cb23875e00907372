import type { Place } from '../message-item/content/links.ts';

/** Where cards get their maps from. Until somebody provides it, they draw a tile with the pin and the coordinates. */
export const maps: {
  /** The address of a page that shows the place with its marker; none while there is no map to be had. */
  frameFor?: (place: Place, zoom: number) => string | undefined;
} = {};
