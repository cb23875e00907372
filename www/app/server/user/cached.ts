const running = new Map<unknown, Promise<unknown>>();

/**
 * What is held, or else, or when forced, what `fetch` brings. Who asks while the same function is fetching gets
 * its answer. An empty list is held like any other.
 */
export function cached<T>(force: boolean, held: T | undefined, fetch: () => Promise<T>): Promise<T> {
  if (!force && held) return Promise.resolve(held);
  const known = running.get(fetch);
  if (known) return known as Promise<T>;
  const request = fetch().finally(() => running.delete(fetch));
  running.set(fetch, request);
  return request;
}
