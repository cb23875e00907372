/**
 * Reads or writes the window's storage, which a browser may refuse or have full. Nothing that the host keeps
 * there is worth a failure.
 */
export function inStorage<Value>(work: () => Value): Value | undefined {
  try {
    return work();
  } catch {
    return undefined;
  }
}

/** What the last page left for the next one in this window; it is gone once taken. */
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
