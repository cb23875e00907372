/**
 * The text of a badge; undefined for no badge. A count of -1 gives a dot without a number: there is something,
 * but nobody knows how much.
 */
export function badgeText(count: number | undefined): string | undefined {
  if (count === -1) return '';
  return count && count > 0 ? String(Math.min(Math.trunc(count), 99)) : undefined;
}
