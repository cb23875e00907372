/** A swipe by so many pixels to the left (below 0) or right, and up or down. */
export interface Swipe {
  dx: number;
  dy: number;
}

/** The widths of the swiped row and of its action, and the height of a row. */
export interface SwipeSizes {
  row: number;
  action: number;
  height: number;
}

const FIRST_PX = 20;
const COMMIT_PART = 0.3;

/** The width of the action's panel; undefined while the swipe is too short, or goes up or down. */
export function panelWidth({ dx, dy }: Swipe, { row, action, height }: SwipeSizes): number | undefined {
  const distance = Math.min(Math.abs(dx), row - action);
  if (distance < FIRST_PX || Math.abs(dy) >= height) return undefined;
  return distance + action;
}

/** Whether letting go here runs the action. */
export function isPassed({ dx }: Swipe, { row }: SwipeSizes): boolean {
  return Math.abs(dx) >= COMMIT_PART * row;
}
