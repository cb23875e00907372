/** Where a key leads from a row; nothing for keys that lead nowhere. */
export function nextIndex(
  key: string,
  index: number,
  { length, window }: { length: number; window: number },
): number | undefined {
  const last = length - 1;
  const next = {
    ArrowDown: index + 1,
    ArrowUp: index - 1,
    PageDown: index + window,
    PageUp: index - window,
    Home: 0,
    End: last,
  }[key];
  return next === undefined || last < 0 ? undefined : Math.min(Math.max(next, 0), last);
}
