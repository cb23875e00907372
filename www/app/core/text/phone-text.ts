/** A phone number in running text: digits with the signs that people write between them. */
const NUMBER = /\s[+(]?\d[\d()\-./\s]*\s/g;

/** The text with every phone number in it as it is dialled: "call +1 (23) 45" gives "call +12345". */
export function removeFormattingFromPhoneNumbers(text: string): string {
  return ` ${text} `.replace(NUMBER, (number) => ` ${number.replace(/[()\-./\s]/g, '')} `).trim();
}
