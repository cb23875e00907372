/** In ms. What changes within it is drawn together. */
export const FRAME = 16;

/** A time ahead is from before the clock was set back, and as long ago as it is far: nobody waits until it comes. */
export const msSince = (time: number): number => Math.abs(Date.now() - time);

/** Rejects with the signal's reason when that ends it. */
export function pause(ms: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    signal?.throwIfAborted();
    const end = () => {
      clearTimeout(timer);
      reject(signal!.reason);
    };
    const timer = setTimeout(() => {
      signal?.removeEventListener('abort', end);
      resolve();
    }, ms);
    signal?.addEventListener('abort', end, { once: true });
  });
}

/** In ms: how long the news of a change may take where its answer is lost. */
export const NEWS_TIME = 2000;
const LOOK = 100;

/** Looks again and again, until it is so or the news of it would have come. */
export async function comesTrue(isSo: () => boolean): Promise<boolean> {
  for (let waited = 0; !isSo(); waited += LOOK) {
    if (waited >= NEWS_TIME) return false;
    await pause(LOOK);
  }
  return true;
}

export class TimedOut extends Error {
  constructor(ms: number) {
    super(`timed out after ${ms} ms`);
  }
}

/** What the work gives, or `TimedOut` when it takes longer. The work itself goes on. */
export function within<Value>(ms: number, work: PromiseLike<Value>): Promise<Value> {
  let timer: ReturnType<typeof setTimeout>;
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new TimedOut(ms)), ms);
  });
  return Promise.race([work, limit]).finally(() => clearTimeout(timer));
}

/** Runs operations one after another: each works on what the one before has left. One that fails stops no other. */
export function newQueue() {
  let last: Promise<unknown> = Promise.resolve();
  return <Value>(operation: () => Promise<Value>): Promise<Value> => {
    const outcome = last.then(operation);
    last = outcome.catch(() => {});
    return outcome;
  };
}
