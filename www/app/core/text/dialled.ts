import { isUnpublished, PRIVATE_NUMBER } from './unpublished-numbers.ts';

/** The text for a log about digits that are sent during a call: only their number, as they may be a PIN. */
export function digitsForLog(digits: string | null | undefined): string {
  return digits ? `[${digits.length} characters]` : '';
}

/**
 * The text for a log about a dialled number: the number unless it is unpublished, and the length of what follows
 * it.
 */
export function dialStringForLog(dialString: string | null | undefined): string {
  const [, number = '', rest] = /^([^,;]*)(.*)$/s.exec(dialString ?? '')!;
  return (isUnpublished(number) ? PRIVATE_NUMBER : number) + digitsForLog(rest);
}
