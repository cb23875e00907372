import { slots } from '../../../core/slots.ts';
import { resizeTOWindow } from '../../../core/utils/desktop-shell.ts';
import { TO_WINDOW_RESOLUTION } from '../../../core/utils/phone-window.ts';
import { getTOLastScreenPosition, setTOLastScreenPosition } from '../../../server/settings/preferences.ts';
import { isCallErrorShown } from '../../../widgets/dialogs/call-error-window.ts';
import { KEEP } from './window-rules.ts';

export const storedPlace = () => getTOLastScreenPosition(TO_WINDOW_RESOLUTION.mainWindowToken);

/**
 * Stores where the app's window lies. The narrow window of a call, and that of a failure, don't count. A maximised one
 * keeps its earlier size.
 */
export async function rememberPlace(): Promise<void> {
  const { mainWindowToken, mainWindowName, toWindowMidCallSize } = TO_WINDOW_RESOLUTION;
  const place = await slots.PLATFORM_PLUGIN?.getWindowSize(mainWindowName);
  if (!place) return;
  const stored = storedPlace();
  if (place.isMaximized && stored) setTOLastScreenPosition(mainWindowToken, { ...stored, isMaximized: true });
  else if (place.width > toWindowMidCallSize.width && !isCallErrorShown()) {
    setTOLastScreenPosition(mainWindowToken, place);
  }
}

/**
 * Where a window begins. A screen to the left of the first, or above it, has negative coordinates. If it was unplugged
 * during the call, the window comes back to the first.
 */
function edgeOf(start: number, size: number): number {
  const isLost = start + size <= 0 && 'isExtended' in screen && !screen.isExtended;
  return isLost || start === KEEP ? 0 : start;
}

export function restorePlace(): void {
  const place = storedPlace();
  if (!place) return;
  const { left, top, width, height, isMaximized } = place;
  if (![left, top, width, height].every(Number.isFinite) || width <= 0 || height <= 0) return;
  if (isMaximized) slots.PLATFORM_PLUGIN?.setMainWindowStyle(true);
  else resizeTOWindow(edgeOf(left, width), edgeOf(top, height), width, height);
}
