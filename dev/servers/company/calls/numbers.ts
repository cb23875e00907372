/** The rules by which this call server wants numbers to be written. Clients fetch them, but not all apply them. */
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

/** The rules as clients get them. The first is written for another kind of regular expression than theirs. */
export const rulesForClients = [
  { search: '(?<ext>x++)$', replace: '', global: false, comment: 'No number ends like that' },
  ...dialRules.map((rule) => ({ ...rule, global: String(rule.global) })),
];

/** The feature code that moves a person's call to the phone that dials it. */
export const handOffCode = '*60';

/** Applies the rules to a number. A "-" in front means that it is already right. */
export function applyDialRules(number: string): string {
  if (number.startsWith('-')) return number.slice(1);
  return dialRules.reduce(
    (text, { search, replace, global }) => text.replace(new RegExp(search, global ? 'g' : ''), replace),
    number.replace(/[\s-]/g, ''),
  );
}

/** Whether the number belongs to the public network. */
export function isOutsideNumber(number: string): boolean {
  return /^(\+?\d{5,}|11[02]|911|933)$/.test(number);
}
