/** A badge's text, or none. Of -1 only the dot shows: there is something, nobody knows how much. */
export function badgeText(count: number | undefined): string | undefined {
  if (count === -1) return '';
  return count && count > 0 ? String(Math.min(Math.trunc(count), 99)) : undefined;
}
