let wanted = false;
let lock: WakeLockSentinel | undefined;
/** One change at a time: a second request would leave the first one's lock without an owner. */
let change = Promise.resolve();

/** Keeps the screen on. A browser lets go when the page is hidden, so it is asked again when it shows. */
export function disableSleep(on: number | boolean): void {
  wanted = Boolean(on);
  followWakeLock();
}

export function followWakeLock(): void {
  change = change.then(follow).catch((error) => console.warn('The screen may go dark', error));
}

async function follow(): Promise<void> {
  if (!wanted) {
    await lock?.release();
    lock = undefined;
  } else if (!document.hidden && (!lock || lock.released)) {
    lock = await navigator.wakeLock.request('screen');
  }
}
