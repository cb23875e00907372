/** Where each of a list's two pages of rows begins; undefined for a page that isn't shown. */
export type Places = readonly [first: number | undefined, second: number | undefined];

export interface ListSize {
  length: number;
  /** In pixels. */
  itemHeight: number;
  /** How many rows a page has. */
  pageSize: number;
}

/** The part of the list that is seen, in pixels. */
export interface Window {
  top: number;
  bottom: number;
  /** The list has just moved on towards its end. */
  isDown: boolean;
}

/** A page is as high as two windows, however the device is turned: it never takes more than both to fill one. */
export function pageSizeFor(longerSide: number, itemHeight: number): number {
  return Math.floor((2 * longerSide) / itemHeight) + 1;
}

/** Places the pages so that they cover the window. One moves on while the other is still seen. */
export function placePages(places: Places, size: ListSize, window: Window): Places {
  const { length, itemHeight, pageSize } = size;
  const visible = places.filter((place) => place !== undefined && isVisible(place, size, window));
  if (visible.length === 2) return places;
  const last = Math.max(0, length - pageSize);
  const [seen] = visible;
  if (seen === undefined) {
    const wanted = window.isDown
      ? Math.floor(window.top / itemHeight) - 1
      : Math.ceil(window.bottom / itemHeight) + 1 - 2 * pageSize;
    return sideBySide(Math.max(0, Math.min(wanted, last)), size);
  }
  if (length <= pageSize) return places;

  const bottom = (seen + pageSize) * itemHeight;
  const isAbove = seen * itemHeight > window.top || (bottom >= window.bottom && !window.isDown);
  if (isAbove && seen < pageSize) return sideBySide(0, size);
  if (!isAbove && seen + 2 * pageSize > length) return sideBySide(Math.max(0, last - pageSize), size);
  const other = isAbove ? seen - pageSize : seen + pageSize;
  return places[0] === seen ? [seen, other] : [other, seen];
}

function isVisible(place: number, { length, itemHeight, pageSize }: ListSize, { top, bottom }: Window) {
  const end = Math.min(place + pageSize, length);
  return place * itemHeight < bottom && end * itemHeight > top;
}

function sideBySide(first: number, { length, pageSize }: ListSize): Places {
  return [length > 0 ? first : undefined, length > pageSize ? first + pageSize : undefined];
}
