import { cdp } from 'vitest/browser';

interface Point {
  x: number;
  y: number;
}

/** Real touches in a page test: where the fingers are now; none lifts them. */
export async function touch(
  type: 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel',
  ...fingers: Point[]
) {
  // The page under test is a frame, scaled to fit, and the browser counts from the window's corner.
  const frame = window.frameElement!.getBoundingClientRect();
  const scale = frame.width / window.innerWidth;
  const touchPoints = fingers.map(({ x, y }, id) => ({
    x: frame.left + x * scale,
    y: frame.top + y * scale,
    id,
  }));
  await (cdp() as unknown as { send(method: string, params: unknown): Promise<void> }).send(
    'Input.dispatchTouchEvent',
    { type, touchPoints },
  );
}

/** One finger that goes from point to point and lifts at the last. */
export async function swipe(from: Point, ...points: Point[]) {
  await touch('touchStart', from);
  for (const point of points) await touch('touchMove', point);
  await touch('touchEnd');
}

export function middleOf(element: Element): Point {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}
