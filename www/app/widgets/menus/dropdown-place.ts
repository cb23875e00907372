import type { Place, Size } from '../placing.ts';

/** Where the field lies in the window. */
interface Field {
  left: number;
  top: number;
  bottom: number;
}

/** The height of a row in a list that opens upward, where there is less room. */
export const UPWARD_ROW = 29;
/** From the top of the last row's end to the field: the list's own edge, and some room. */
const ABOVE = 17;
const LIST_EDGE = 4;
const BELOW = 4;
const WINDOW_MARGIN = 4;

/** A dropdown's list lies below its field, or above it when told so or when there is more room. */
export function placeList(field: Field, list: Size, window: Size, upward: boolean): Place {
  const fitsBelow = field.bottom + BELOW + list.h <= window.h;
  const isAbove = upward || (!fitsBelow && field.top > window.h - field.bottom);
  const left = Math.max(WINDOW_MARGIN, Math.min(field.left, window.w - list.w - WINDOW_MARGIN));
  return isAbove
    ? { left: Math.round(left), bottom: Math.round(window.h - field.top + ABOVE - 2 * LIST_EDGE) }
    : { left: Math.round(left), top: Math.round(field.bottom + BELOW) };
}
