import { on } from '../bus.ts';
import { kivo } from '../kivo.ts';
import { IS_DESKTOP_CLIENT } from '../platform.ts';

/**
 * Tells what floats beside an item that the page is laid out anew, or that the window may have got too low for it. On
 * phones a higher window doesn't count: the soft keyboard leaves just because something was opened.
 */
export function onReshape(listener: () => void, signal: AbortSignal): void {
  const { w, h } = kivo.v;
  on('resize', () => (IS_DESKTOP_CLIENT || kivo.v.w !== w || kivo.v.h < h) && listener(), signal);
}
