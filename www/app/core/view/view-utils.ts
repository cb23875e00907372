import type { Blocker } from '../../application/blocker.ts';
import * as elements from '../dom/elements.ts';
import * as frames from '../dom/frames.ts';
import { activeOverlays, closeOverlay, getActiveOverlays, overlayActive, type Overlays } from './overlays.ts';
import * as spinners from '../dom/spinners.ts';
import * as transitions from '../dom/transitions.ts';

/** The toolkit of every screen. */
export const ViewUtils = {
  /**
   * The window's main area, whose classes tell the layout mode and the open views. Null until the start has made
   * it.
   */
  mainDiv: null as HTMLElement | null,
  /** Lies over the main area while it must not get any touches. */
  mainDivBlocker: null as Blocker | null,

  ...elements,
  ...frames,
  ...spinners,
  ...transitions,

  get activeOverlays(): Overlays {
    return activeOverlays;
  },
  overlayActive,
  closeOverlay,
  getActiveOverlays,
};
