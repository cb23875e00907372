let wanted = false;
let lock: WakeLockSentinel | undefined;
/** Changes run one after another: with two at once, the first lock could not be released any more. */
let change = Promise.resolve();

/**
 * Keeps the screen on. A browser releases the lock when the page is hidden, so it is requested again when the
 * page returns.
 */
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
