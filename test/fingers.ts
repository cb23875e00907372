import { cdp } from 'vitest/browser';

interface Point {
  x: number;
  y: number;
}

type Step = 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel';

/** Sends real touches in a page test. The points are where the fingers are now; without any, all fingers are lifted. */
export function touch(type: Step, ...fingers: Point[]): Promise<void> {
  return touchAt(Date.now(), type, fingers);
}

async function touchAt(time: number, type: Step, fingers: Point[]): Promise<void> {
  const touchPoints = fingers.map((finger, id) => ({ ...inWindow(finger), id }));
  await input('Input.dispatchTouchEvent', { type, touchPoints, timestamp: time / 1000 });
}

/** Presses or releases the mouse's first button there. */
export function mouse(type: 'mousePressed' | 'mouseReleased', place: Point): Promise<void> {
  return input('Input.dispatchMouseEvent', { type, ...inWindow(place), button: 'left', clickCount: 1 });
}

/** The page under test is a scaled frame, while the browser counts from the window's corner. */
function inWindow({ x, y }: Point): Point {
  const frame = window.frameElement!.getBoundingClientRect();
  const scale = frame.width / window.innerWidth;
  return { x: frame.left + x * scale, y: frame.top + y * scale };
}

const input = (method: string, params: object): Promise<void> =>
  (cdp() as unknown as { send(method: string, params: object): Promise<void> }).send(method, params);

const STEP_MS = 16;

/**
 * Moves one finger from point to point and lifts it at the last. Without further points, taps. The movement
 * counts as quick, however busy the machine is.
 */
export async function swipe(from: Point, ...points: Point[]): Promise<void> {
  let time = Date.now();
  await touchAt(time, 'touchStart', [from]);
  for (const point of points) await touchAt((time += STEP_MS), 'touchMove', [point]);
  await touchAt(time + STEP_MS, 'touchEnd', []);
}

export function middleOf(element: Element): Point {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}
