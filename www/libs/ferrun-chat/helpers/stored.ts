type Store = 'localStorage' | 'sessionStorage';

/** The stored value. Undefined for one that doesn't parse, and in a page that has no store. */
export function readStored(store: Store, key: string): unknown {
  try {
    return JSON.parse(globalThis[store].getItem(key) ?? '');
  } catch {
    return undefined;
  }
}

/** Stores a value. Answers whether the store has taken it. */
export function writeStored(store: Store, key: string, value: unknown): boolean {
  try {
    globalThis[store].setItem(key, JSON.stringify(value));
    return true;
  } catch {
    return false;
  }
}
