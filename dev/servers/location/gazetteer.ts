/*
 * Judges an entered address against a small fixed list of streets. `judge` splits off the house
 * number, narrows the list to the town, and compares roads in abbreviated lower case, so that
 * spelling variants still find their street. What it finds is returned in the list's own spelling.
 */
import { streetOf, type Place } from '../company/places.ts';

type Street = Omit<Place, 'name' | 'info' | 'number'>;

const town = (city: string, state: string, postalCode: string, country: string, roads: string[]): Street[] =>
  roads.map((name) => {
    // "N Elm St" gives the direction "N" and the road "Elm St"; "Main St" gives an empty
    // direction. The pattern matches any of these names, hence the `!`.
    const [, direction = '', road = ''] = /^(?:([NESW]) )?(.*)/.exec(name)!;
    return { direction, road, city, state, postalCode, country };
  });

const streets = [
  ...town('Springfield', 'IL', '62701', 'US', [
    'Main St',
    'Market St',
    'N Elm St',
    'Park Ave',
    'Park Ln',
    'Park Rd',
  ]),
  ...town('Fairview', 'TX', '75069', 'US', ['Cedar Rd', 'W Mill St']),
  ...town('Riverton', 'WY', '82501', 'US', ['Canyon Ave', 'Main St']),
  ...town('Maple Falls', 'ON', 'K1A 0B1', 'CA', ['King St', 'Birch Ave']),
];

const abbreviations = { street: 'st', avenue: 'ave', road: 'rd', lane: 'ln', north: 'n', west: 'w' };

type Entered = Record<'name' | 'info' | 'street' | 'city' | 'state' | 'postalCode' | 'country', string>;

export type Judgement =
  | { verdict: 'valid' | 'corrected'; place: Place }
  | { verdict: 'ambiguous'; places: Place[] }
  | { verdict: 'invalid' | 'wrong country' };

/** How the providers judge an address. */
export function judge({ name, info, street, city, state, postalCode, country }: Entered): Judgement {
  // "12B Main Street" gives "12B" and "Main Street". Without a number in front, both stay
  // undefined and the address is invalid.
  const [, number, written] = /^(\d\w*) (.+)$/.exec(street) ?? [];
  const inTown = streets.filter((each) => same(each.city, city));
  if (!number || !written || !inTown.length) return { verdict: 'invalid' };
  if (inTown[0]!.country !== country) return { verdict: 'wrong country' };

  const road = abbreviated(written);
  const placed = (found: Street): Place => ({ name, info, number, ...found });
  // A direction may be left out: "north elm street" becomes "n elm st" and "Elm Street" becomes
  // "elm st", and both find N Elm St.
  const found = inTown.find((each) => same(each.road, road) || same(`${each.direction} ${each.road}`, road));
  if (!found) {
    // "Park" in Springfield begins three roads and is ambiguous; "Cedar" in Fairview begins just
    // one, which is not enough to be corrected.
    const places = inTown.filter((each) => each.road.toLowerCase().startsWith(road)).map(placed);
    return places.length > 1 ? { verdict: 'ambiguous', places } : { verdict: 'invalid' };
  }
  const place = placed(found);
  // State and postal code have to match exactly, so "il" for "IL" makes the address corrected,
  // while the case of the street doesn't matter.
  const isExact = same(streetOf(place), street) && place.state === state && place.postalCode === postalCode;
  return { verdict: isExact ? 'valid' : 'corrected', place };
}

const same = (one: string, other: string) => one.toLowerCase() === other.toLowerCase();

function abbreviated(road: string): string {
  const table = new Map(Object.entries(abbreviations));
  return road.toLowerCase().replace(/\w+/g, (word) => table.get(word) ?? word);
}
