/** In ms: by then a finger that is up has clicked; and a press has ended, wherever that was. */
const CLICK_TIME = 100;
const LONGEST_PRESS = 5000;
/** A native menu keeps the end of the press that has opened it to itself. */
const ENDS = ['pointerup', 'pointercancel', 'contextmenu'];

/** Called as a press begins. What changes before this settles would put something else below the finger. */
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

/** In ms: since rows of some list have moved. Another one may lie below the pointer now. */
export const msSinceRowsMoved = (): number => performance.now() - lastMove;

/**
 * Draws an element anew, but not during a press on it: that is meant for what it began on. What has come meanwhile is
 * drawn once, afterwards. `redraw` answers false if all rows have stayed where they were.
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
