/** How far the inbox lies over the tiles. */
export type Position = 'open' | 'halfway' | 'closed';

/** In pixels. */
export interface Heights {
  window: number;
  page: number;
  tiles: number;
}

const LOW_WINDOW = 510;

/** Where the panel lies when it isn't open: as high as the tiles allow. */
export function restingPosition({ window, page, tiles }: Heights): Position {
  return window > LOW_WINDOW && tiles < page / 2 ? 'halfway' : 'closed';
}

export function toggled(position: Position, heights: Heights): Position {
  return position === 'open' ? restingPosition(heights) : 'open';
}

/** The position after the tiles have changed. An open panel stays open. */
export function rechecked(position: Position, heights: Heights): Position {
  return position === 'open' ? position : restingPosition(heights);
}
