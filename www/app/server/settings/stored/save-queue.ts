/**
 * Writes the newest state, one write at a time and at most one waiting. A request's promise settles with the
 * write that holds what was current when it was made; the requests of one turn share a write.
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
