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
  /** The element whose edges the floating one doesn't cross; without it, the window. */
  boundary?: Element | undefined;
  gap?: number | ((placement: Placement) => number);
  /** Whether the floating element rather covers its anchor than leaves the boundary. */
  staysInside?: boolean;
}

/** Keeps a `popover` or another fixed element beside its anchor. Call the result to end that. */
export function keepBeside(
  anchor: ReferenceElement,
  floating: HTMLElement,
  placing: Placing = {},
): () => void {
  const { placements: [placement, ...others] = ['top'], boundary, gap = 4 } = placing;
  const inside = { boundary: boundary ?? ('clippingAncestors' as const), padding: 4 };
  const middleware = [
    offset(typeof gap === 'number' ? gap : ({ placement: side }) => gap(side)),
    flip({ ...inside, ...(others.length && { fallbackPlacements: others }) }),
    shift({ ...inside, crossAxis: placing.staysInside ?? false }),
  ];
  // Invisible until it is placed, or it would flash up in the window's corner.
  Object.assign(floating.style, { position: 'fixed', inset: '0 auto auto 0', margin: '0', opacity: '0' });
  return autoUpdate(anchor, floating, async () => {
    const { x, y } = await computePosition(anchor, floating, { strategy: 'fixed', placement, middleware });
    Object.assign(floating.style, { left: `${x}px`, top: `${y}px`, opacity: '' });
  });
}
