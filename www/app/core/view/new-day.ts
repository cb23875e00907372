/**
 * How often to look for a new day, in ms. A timer until midnight would stand still while the device sleeps, and whoever
 * wakes it in the morning reads the dates at once.
 */
const DAY_CHECK = 1000;

const listeners = new Set<() => void>();
let known: string | undefined;

/** The date, and the time zone by its distance from UTC. */
function localDay(): string {
  const now = new Date();
  return `${now.toDateString()} ${now.getTimezoneOffset()}`;
}

function check(): void {
  const day = localDay();
  if (day === known) return;
  known = day;
  for (const redraw of listeners) redraw();
}

/**
 * Calls `redraw` when another day has begun, or the device is in another time zone. For views that show times:
 * "Today" is then yesterday.
 */
export function onNewDay(redraw: () => void, signal: AbortSignal): void {
  if (!known) {
    known = localDay();
    setInterval(check, DAY_CHECK);
  }
  listeners.add(redraw);
  signal.addEventListener('abort', () => listeners.delete(redraw));
}
