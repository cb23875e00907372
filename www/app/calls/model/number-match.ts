/** The fewest digits that may stand for the end of a longer number. */
const SHORTEST_ENDING = 5;

/**
 * Whether a number is the wanted one, with or without country and area code. One-sided: it must end with the wanted
 * number's last digits.
 */
export function isNumberMatch(wanted: string | null | undefined, number: string | null | undefined): boolean {
  if (!wanted || !number) return wanted === number;
  return wanted === number || number.endsWith(wanted.replace(/\D/g, '').slice(-SHORTEST_ENDING));
}
