/** A phone number in running text: digits with the signs that people write between them. */
const NUMBER = /\s[+(]?\d[\d()\-./\s]*\s/g;

/**
 * The zero in "+49 (0)30", which is dialled only within the country. In Italy, San Marino and the Vatican it belongs to
 * the number.
 */
const TRUNK_ZERO = /^(\s*(?:\+|00)(?!39|37[89])\d{1,3}[\s.\-/]*)\(0\)/;

/** The number without what people write between the digits: "+49 (0)30 12-34" gives "+49301234". */
export function withoutFormatting(number: string): string {
  return number
    .replace(TRUNK_ZERO, '$1')
    .replace(/[\s().\-/]/g, '')
    .toLowerCase();
}

/** The text with every phone number in it as it is dialled: "call +1 (23) 45" gives "call +12345". */
export function removeFormattingFromPhoneNumbers(text: string): string {
  return ` ${text} `.replace(NUMBER, (number) => ` ${withoutFormatting(number)} `).trim();
}
