import {
  autoUpdate,
  computePosition,
  flip,
  offset,
  shift,
  type Placement,
  type ReferenceElement,
} from '@floating-ui/dom';

export interface Placing {
  /** The preferred sides, in order. */
  placements?: readonly Placement[];
  /** What it stays inside of; else the window. */
  boundary?: Element | undefined;
  gap?: number;
  /** It covers its anchor rather than leave the boundary. */
  staysInside?: boolean;
}

/** Keeps a `popover` or another fixed element beside its anchor. Ends with what it returns. */
export function keepBeside(
  anchor: ReferenceElement,
  floating: HTMLElement,
  placing: Placing = {},
): () => void {
  const { placements: [placement, ...others] = ['top'], boundary, gap = 4 } = placing;
  const inside = { boundary: boundary ?? ('clippingAncestors' as const), padding: 4 };
  const middleware = [
    offset(gap),
    flip({ ...inside, ...(others.length && { fallbackPlacements: others }) }),
    shift({ ...inside, crossAxis: placing.staysInside ?? false }),
  ];
  // Its place comes later than it: until then it would flash up in the window's corner.
  Object.assign(floating.style, { position: 'fixed', inset: '0 auto auto 0', margin: '0', opacity: '0' });
  return autoUpdate(anchor, floating, async () => {
    const { x, y } = await computePosition(anchor, floating, { strategy: 'fixed', placement, middleware });
    Object.assign(floating.style, { left: `${x}px`, top: `${y}px`, opacity: '' });
  });
}
