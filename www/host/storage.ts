/**
 * Reads or writes the window's storage. Errors are ignored: a browser may refuse it or have no room, and nothing
 * that the host stores there is important enough.
 */
export function inStorage<Value>(work: () => Value): Value | undefined {
  try {
    return work();
  } catch {
    return undefined;
  }
}

/**
 * Gives a page that may store nothing a store that lasts as long as itself. Without one, nobody would get as far as the
 * login, which says what is wrong.
 */
export function ensureStorage(): void {
  for (const name of ['localStorage', 'sessionStorage'] as const) {
    if (inStorage(() => window[name])) continue;
    const kept = new Map<string, string>();
    const store: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'> = {
      getItem: (key) => kept.get(key) ?? null,
      setItem: (key, text) => void kept.set(key, text),
      removeItem: (key) => void kept.delete(key),
    };
    Object.defineProperty(window, name, { configurable: true, value: store });
  }
}

/** Reads and removes what the last page has left for this one in the same window. */
export function takeLeft(key: string): string {
  return (
    inStorage(() => {
      const text = sessionStorage.getItem(key);
      sessionStorage.removeItem(key);
      return text;
    }) ?? ''
  );
}

export function leave(key: string, text: string): void {
  inStorage(() => sessionStorage.setItem(key, text));
}
