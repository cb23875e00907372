/** The fewest digits that may stand for the end of a longer number. */
const SHORTEST_ENDING = 5;

/**
 * Whether a number is the one that was waited for, with or without its country and area. One-sided: only the first
 * loses its signs and blanks, and the second must end like it.
 */
export function isNumberMatch(wanted: string | null | undefined, number: string | null | undefined): boolean {
  if (!wanted || !number) return wanted === number;
  return wanted === number || number.endsWith(wanted.replace(/\D/g, '').slice(-SHORTEST_ENDING));
}
