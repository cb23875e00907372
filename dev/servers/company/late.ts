/** In ms: so long after its end, the service doesn't list a call or a voice message yet. */
const UNLISTED = 300;
const unlisted = new WeakSet<object>();

export const isListed = (entry: object): boolean => !unlisted.has(entry);

export function listLater<Entry extends object>(entry: Entry): Entry {
  unlisted.add(entry);
  setTimeout(() => unlisted.delete(entry), UNLISTED).unref();
  return entry;
}
