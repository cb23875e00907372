/** How this call server wants numbers written. Clients fetch the rules, but not all apply them. */
export const dialRules = [
  { search: String.raw`\(0\)|[()/]`, replace: '', global: true, comment: 'Brackets and the trunk zero' },
  {
    search: String.raw`^\+4930555(2\d{3})$`,
    replace: '$1',
    global: false,
    comment: 'Our own direct numbers',
  },
];

export const voicemailNumber = '6000';

/** Dialled from one of a person's phones, it fetches their call from another. */
export const handOffCode = '*60';

/** A "-" in front says that the number is right as it stands. */
export function applyDialRules(number: string): string {
  if (number.startsWith('-')) return number.slice(1);
  return dialRules.reduce(
    (text, { search, replace, global }) => text.replace(new RegExp(search, global ? 'g' : ''), replace),
    number.replace(/[\s-]/g, ''),
  );
}

/** Whether the public network takes it. */
export function isOutsideNumber(number: string): boolean {
  return /^(\+?\d{5,}|11[02]|911|933)$/.test(number);
}
