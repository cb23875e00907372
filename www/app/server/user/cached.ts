const running = new Map<unknown, Promise<unknown>>();

/**
 * Gives the held value. If there is none, or with `force`, calls `fetch`. Calls with the same function share its
 * running request. An empty list is a value like any other.
 */
export function cached<T>(force: boolean, held: T | undefined, fetch: () => Promise<T>): Promise<T> {
  if (!force && held) return Promise.resolve(held);
  const known = running.get(fetch);
  if (known) return known as Promise<T>;
  const request = fetch().finally(() => running.delete(fetch));
  running.set(fetch, request);
  return request;
}
