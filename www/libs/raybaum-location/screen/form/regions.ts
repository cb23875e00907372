import { CountryCode } from '../../model/constants.ts';
import { stateLists } from '../../model/state-lists.g.ts';
import type { SelectOption } from '../select.ts';

export const countries: SelectOption[] = [
  { text: 'USA', value: CountryCode.USA },
  { text: 'Canada', value: CountryCode.CANADA },
];

const states = new Map(
  Object.entries(stateLists).map(([country, list]) => [
    country,
    list.map(({ name, abbreviation }) => ({ text: `${abbreviation} - ${name}`, value: abbreviation })),
  ]),
);

export const statesOf = (country: string): SelectOption[] => states.get(country) ?? [];

/** The value if it is one of the options, else the empty text: the first option would be a wrong address. */
export function among(options: readonly SelectOption[], wanted: string | undefined): string {
  return options.find(({ value }) => value === wanted?.toUpperCase())?.value ?? '';
}
