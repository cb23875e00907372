/** In ms: the shortest and the longest polling interval. */
const SHORTEST = 30_000;
const LONGEST = 300_000;

interface Lookout {
  /** Whether changes are not pushed at the moment, but can be requested. */
  isNeeded(): boolean;
  /** A value that changes with each piece of news. After a change, polling is frequent again. */
  newest?(): unknown;
  look(): unknown;
}

/**
 * Polls for changes that nothing else would report: a proxy may block web sockets for good, and a service may be down
 * for hours. The longer nothing has changed, the longer the intervals. They are different for each client, so that not
 * all ask at once after an outage.
 */
export function lookOut({ isNeeded, newest, look }: Lookout, signal?: AbortSignal): void {
  let known: unknown;
  let changedAt = performance.now();
  let lookedAt = changedAt;
  const check = () => {
    const now = performance.now();
    const latest = newest?.();
    if (!isNeeded()) lookedAt = changedAt = now;
    else if (latest !== known) changedAt = now;
    known = latest;
    const pause = Math.min(Math.max((now - changedAt) / 2, SHORTEST), LONGEST);
    if (now - lookedAt < pause) return;
    lookedAt = now;
    look();
  };
  const timer = setInterval(check, SHORTEST * (0.5 + Math.random()));
  signal?.addEventListener('abort', () => clearInterval(timer));
}
