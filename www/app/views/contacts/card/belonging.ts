import { withoutFormatting } from '../../../core/text/phone-text.ts';

/** Whose activity is shown. */
interface Party {
  id?: string | undefined;
  numbers: readonly string[];
}

/**
 * A number in the form in which numbers are compared. The "-" that keeps the rules for dialling off goes with the other
 * signs.
 */
const normalised = (number: string) => withoutFormatting(number).replace(/^00/, '+');

/** Whether a call or a message was with the party: by the contact, or by one of their numbers as a whole. */
export function belongingTo({ id, numbers }: Party): (contactId?: string, number?: string) => boolean {
  // All who withhold their number have the same one, without a digit.
  const own = new Set(numbers.filter((number) => /\d/.test(number)).map(normalised));
  return (contactId, number = '') => (id !== undefined && contactId === id) || own.has(normalised(number));
}
