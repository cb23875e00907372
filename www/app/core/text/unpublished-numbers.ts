/** What stands in place of a private number: in the server's events, on screens and in the log, in every language. */
export const PRIVATE_NUMBER = '****';

const numbers = new Set([PRIVATE_NUMBER]);
let asList: readonly string[] | null = null;

/** A number as lists and indexes compare it: without the blanks and signs that people write between digits. */
export function withoutFormatting(number: string): string {
  return number.replace(/[\s().\-/]/g, '').toLowerCase();
}

export function setUnpublished(number: string, unpublished: boolean): void {
  const plain = withoutFormatting(number);
  if (numbers.has(plain) === unpublished) return;
  if (unpublished) numbers.add(plain);
  else numbers.delete(plain);
  asList = null;
}

/** Whether a number, before which a label may stand, is one that its owner keeps private. */
export function isUnpublished(number: unknown): boolean {
  if (typeof number !== 'string' || !number) return false;
  return numbers.has(withoutFormatting(number.replace(/^[^\d*|+]+/, '')));
}

export function unpublishedNumbers(): readonly string[] {
  return (asList ??= [...numbers]);
}
