/** In ms. A timer until midnight would sleep with the device. */
const DAY_CHECK = 60_000;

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

/** For what is drawn with a time: another day has begun, and "Today" is yesterday, or the device has travelled. */
export function onNewDay(redraw: () => void, signal: AbortSignal): void {
  if (!known) {
    known = localDay();
    setInterval(check, DAY_CHECK);
  }
  listeners.add(redraw);
  signal.addEventListener('abort', () => listeners.delete(redraw));
}
