type Store = 'localStorage' | 'sessionStorage';

/** The stored value. Nothing for what doesn't parse, and in a page that has no store. */
export function readStored(store: Store, key: string): unknown {
  try {
    return JSON.parse(globalThis[store].getItem(key) ?? '');
  } catch {
    return undefined;
  }
}

/** Tells whether the store took it. */
export function writeStored(store: Store, key: string, value: unknown): boolean {
  try {
    globalThis[store].setItem(key, JSON.stringify(value));
    return true;
  } catch {
    return false;
  }
}
