/**
 * In ms: the browser sends the click within this time after the release. If no release is reported, the press ends
 * after the second time.
 */
const CLICK_TIME = 100;
const LONGEST_PRESS = 5000;
/** A native menu swallows the release of the press that has opened it. */
const ENDS = ['pointerup', 'pointercancel', 'contextmenu'];

/** Call this when a press begins. It resolves after the click; until then, nothing should move below the finger. */
export function endOfPress(signal?: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const release = () => {
      clearTimeout(longest);
      for (const end of ENDS) window.removeEventListener(end, release, true);
      setTimeout(resolve, CLICK_TIME);
    };
    const longest = setTimeout(release, LONGEST_PRESS);
    for (const end of ENDS) window.addEventListener(end, release, { signal, capture: true });
  });
}

let lastMove = -Infinity;

/** The time in ms since rows of a list have moved. The pointer may now be on another row. */
export const msSinceRowsMoved = (): number => performance.now() - lastMove;

/**
 * Returns a function that redraws the element, but not during a press, which would otherwise hit something else. What
 * comes in the meantime is drawn once afterwards. `redraw` returns false if no row has moved.
 */
export function drawBetweenPresses(
  element: HTMLElement,
  redraw: () => unknown,
  signal?: AbortSignal,
): () => void {
  let press: Promise<void> | undefined;
  let isWaiting = false;
  const draw = () => {
    if (redraw() !== false) lastMove = performance.now();
  };
  const release = async (own: Promise<void>) => {
    press = own;
    await own;
    if (press !== own) return;
    press = undefined;
    if (!isWaiting) return;
    isWaiting = false;
    draw();
  };
  element.addEventListener('pointerdown', () => void release(endOfPress(signal)));
  return () => {
    if (press) isWaiting = true;
    else draw();
  };
}
