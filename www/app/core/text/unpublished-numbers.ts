import { withoutFormatting } from './phone-text.ts';

/** The text for a private number: in the server's events, on screens and in the log, in every language. */
export const PRIVATE_NUMBER = '****';

const numbers = new Set<string>();
let asList: readonly string[] | null = null;

export function setUnpublished(number: string, unpublished: boolean): void {
  // A quick way out: a start calls this for every number of the directory, and few companies have private ones.
  if (!unpublished && !numbers.size) return;
  const plain = withoutFormatting(number);
  if (numbers.has(plain) === unpublished) return;
  if (unpublished) numbers.add(plain);
  else numbers.delete(plain);
  asList = null;
}

/** Whether its owner keeps the number private. A label may stand before it. */
export function isUnpublished(number: unknown): boolean {
  if (typeof number !== 'string' || !number) return false;
  const plain = withoutFormatting(number.replace(/^[^\d*|+]+/, ''));
  return plain === PRIVATE_NUMBER || numbers.has(plain);
}

export function unpublishedNumbers(): readonly string[] {
  return (asList ??= [PRIVATE_NUMBER, ...numbers]);
}
