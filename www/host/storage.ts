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
