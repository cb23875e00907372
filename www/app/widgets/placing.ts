/** Where things that float are put. All in whole pixels of the window. */

export interface Size {
  w: number;
  h: number;
}

export interface Point {
  x: number;
  y: number;
}

export type Direction = 'up' | 'down' | 'left' | 'right';

/** One value for all directions, or one for each. */
export type Anchor = number | Partial<Record<Direction, number>>;

/** Offsets from the window's edges, as a style takes them. */
export type Place = Partial<Record<'top' | 'bottom' | 'left' | 'right', number>>;

/** A panel, and the small arrow that ties it to its anchor. */
interface PanelPlace {
  panel: Place;
  chevron: Place;
}

const PANEL_MARGIN = 4;
const CHEVRON_MARGIN = 16;
/** The room for the chevron and a little air, which counts in the choice between above and below. */
const CHEVRON_ROOM = 16 + 8;
const MISSING_ANCHOR = 100;

/** The anchor's value for a direction; 100 if there is none. */
export function anchorFor(anchor: Anchor | undefined, direction: Direction): number {
  return (typeof anchor === 'object' ? anchor[direction] : anchor) || MISSING_ANCHOR;
}

/** Chooses the side of the anchor on which a panel opens: above it when there is too little room below. */
export function chooseDirection(y: Anchor | undefined, height: number, window: Size): 'up' | 'down' {
  return anchorFor(y, 'up') > window.h - (height + CHEVRON_ROOM) ? 'up' : 'down';
}

/** The height that a panel gets. In a window that is too low, it takes the larger side of its anchor, and scrolls. */
export function limitHeight(y: Anchor | undefined, height: number, window: Size): number {
  if (height <= window.h - 2 * PANEL_MARGIN) return height;
  return Math.max(anchorFor(y, 'up'), window.h - anchorFor(y, 'down')) - PANEL_MARGIN;
}

/** The width that a panel gets: a narrow window has room for a part of it only. */
export function limitWidth(width: number, window: Size): number {
  return Math.min(width, window.w - 2 * PANEL_MARGIN);
}

/** Keeps a panel inside the window. If it is too large, its far edge stays inside. */
function clamp(value: number, size: number, margin: number, room: number): number {
  return Math.round(Math.min(room - size - margin, Math.max(margin, value)));
}

/** Places a panel above or below its anchor. */
export function placePopup({ x, y }: Point, size: Size, direction: 'up' | 'down', window: Size): PanelPlace {
  const [edge, from] = direction === 'down' ? (['top', y] as const) : (['bottom', window.h - y] as const);
  const along = clamp(from, size.h, PANEL_MARGIN, window.h);
  return {
    panel: { [edge]: along, left: clamp(x - size.w / 2, size.w, PANEL_MARGIN, window.w) },
    chevron: { [edge]: along, left: clamp(x, 0, CHEVRON_MARGIN, window.w) },
  };
}

/** The gap between a tooltip and the pointer. To the left of the pointer nothing is in the way. */
const POINTER_GAP = { up: 20, down: 20, right: 20, left: 0 };

/** Places a tooltip beside the pointer. */
export function placeTooltip({ x, y }: Point, size: Size, direction: Direction, window: Size): PanelPlace {
  if (direction === 'up' || direction === 'down') {
    const { panel, chevron } = placePopup({ x, y }, size, direction, window);
    const edge = direction === 'down' ? 'top' : 'bottom';
    const along = panel[edge]! + POINTER_GAP[direction];
    return { panel: { ...panel, [edge]: along }, chevron: { ...chevron, [edge]: along } };
  }
  const [edge, from] = direction === 'right' ? (['left', x] as const) : (['right', window.w - x] as const);
  const along = clamp(from, size.w, PANEL_MARGIN, window.w) + POINTER_GAP[direction];
  return {
    panel: { [edge]: along, top: clamp(y - size.h / 2, size.h, PANEL_MARGIN, window.h) },
    chevron: { [edge]: along, top: clamp(y, 0, CHEVRON_MARGIN, window.h) },
  };
}

/** Places a context menu at the pointer: below and to the right of it, where there is room. */
export function placeContextMenu({ x, y }: Point, menu: Size, window: Size): Place {
  const top = window.h - y < menu.h ? y - menu.h : y;
  const left = window.w - x < menu.w ? x - menu.w : x;
  return { top: Math.round(Math.max(0, top)), left: Math.round(Math.max(0, left)) };
}

export function contextMenuMaxWidth(window: Size): number {
  return window.w < 420 ? Math.round(window.w * 0.9) : 400;
}

/** In pixels, between a pop-up list and its submenu. */
export const SUBMENU_GAP = 10;
const SUBMENU_INDENT = 40;

interface SubmenuRow {
  /** Where the list lies, and how wide it is. */
  list: { left: number; top: number; w: number };
  rowHeight: number;
  index: number;
  /** How many rows the submenu has. */
  count: number;
}

/** Places a submenu beside its row; in a narrow window above it, indented. */
export function placeSubmenu(
  { list, rowHeight, index, count }: SubmenuRow,
  window: Size,
): Place & { width: number } {
  const row = list.top + rowHeight * index;
  if (window.w < 2 * list.w + SUBMENU_GAP) {
    return {
      left: list.left + SUBMENU_INDENT,
      bottom: window.h - (row + 2),
      width: list.w - SUBMENU_INDENT,
    };
  }
  const fits = row + rowHeight * count <= window.h;
  return {
    left: list.left + list.w + SUBMENU_GAP,
    top: fits ? row + 2 : row - rowHeight * (count - 1) + 2,
    width: list.w,
  };
}

export function setPlace(element: HTMLElement, place: Place): void {
  for (const edge of ['top', 'bottom', 'left', 'right'] as const) {
    const value = place[edge];
    element.style[edge] = value === undefined ? '' : `${value}px`;
  }
}
