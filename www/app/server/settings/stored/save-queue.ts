/**
 * Makes a function that writes the newest state: one write at a time, and at most one waiting. Its promise
 * settles with the write that holds the state at the time of the call. Calls of the same turn share a write.
 */
export function saveQueue(write: () => Promise<void>): () => Promise<void> {
  let last = Promise.resolve();
  let waiting: Promise<void> | undefined;
  return () => {
    waiting ??= last = last
      .catch(() => {})
      .then(() => {
        waiting = undefined;
        return write();
      });
    return waiting;
  };
}
