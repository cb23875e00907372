import { get as getSetting } from '../../core/settings/lookup.ts';
import { condenseMatches, type Range } from '../../core/utils/search.ts';
import { neighbours } from '../../neighbours.ts';
import { searchableEntries } from '../../store/contacts/marks.ts';
import { ContactQuery } from '../../store/contacts/query.ts';
import type { ContactSearchEntry } from '../../store/contacts/types.ts';
import type { Person, SearchLine } from '../records.ts';

interface Match {
  entry: ContactSearchEntry | undefined;
  ranges: Range[];
}

/** Where the last search has matched, in the order in which it did. */
function matchesIn(contact: Person | null): Match[] {
  const marks = Object.entries(contact?.highlightSection ?? {});
  return marks.map(([key, ranges]) => ({
    entry: entryOf(contact!, key),
    ranges: condenseMatches(Object.values(ranges)),
  }));
}

/** A key ends in the entry's place among those that can be searched, or is only its kind. */
function entryOf({ _searchList }: Person, key: string): ContactSearchEntry | undefined {
  const entries = searchableEntries(_searchList ?? []);
  const [, place] = /,(\d+)$/.exec(key) ?? [];
  if (place) return entries[Number(place)];
  const ofKind = entries.filter(([, , kind]) => kind === key);
  const words = new ContactQuery(neighbours.SEARCHES?.CURRENT_QUERY).query;
  return ofKind.find(([value]) => words.some((word) => value.includes(word))) ?? ofKind[0];
}

function isName({ entry }: Match): boolean {
  return entry?.[2] === 'firstName' || entry?.[2] === 'lastName';
}

/** The name as it is shown, with what has matched in it. */
export function nameLine(
  text: string,
  contact: Person | null,
  fallback: (boundaries: number[]) => void,
): SearchLine {
  const boundaries = [0];
  const matches = matchesIn(contact).filter(isName);
  const names = getSetting('reverseNameOrdering')
    ? (['lastName', 'firstName'] as const)
    : (['firstName', 'lastName'] as const);
  let offset = 0;
  for (const name of names) {
    const found = matches.find(({ entry }) => entry![2] === name);
    addBoundaries(boundaries, found?.ranges ?? [], offset);
    offset += contact?.[name] ? contact[name].length + 1 : 0;
  }
  if (matches.length === 0) fallback(boundaries);
  return { text, highlightIndexArray: [...boundaries, text.length] };
}

/** What has matched elsewhere than in the name; nothing when it was the name. */
export function matchedLine(contact: Person | null): SearchLine | null {
  const matches = matchesIn(contact);
  const [match] = matches;
  if (!match?.entry || matches.some(isName)) return null;
  const [text] = match.entry;
  const boundaries = [0];
  addBoundaries(boundaries, match.ranges);
  return { text, highlightIndexArray: [...boundaries, text.length] };
}

export function addBoundaries(boundaries: number[], ranges: readonly Range[], offset = 0): void {
  for (const { start, end } of ranges) boundaries.push(offset + start, offset + end);
}
