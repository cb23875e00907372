import { isUnpublished, PRIVATE_NUMBER } from './unpublished-numbers.ts';

/** Digits that are sent during a call hold PINs: a log only learns how many there were. */
export function digitsForLog(digits: string | null | undefined): string {
  return digits ? `[${digits.length} characters]` : '';
}

/** The number, unless it is unpublished, and the length of what follows it. */
export function dialStringForLog(dialString: string | null | undefined): string {
  const [, number = '', rest] = /^([^,;]*)(.*)$/s.exec(dialString ?? '')!;
  return (isUnpublished(number) ? PRIVATE_NUMBER : number) + digitsForLog(rest);
}
