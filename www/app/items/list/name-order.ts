import { get as getSetting } from '../../core/settings/lookup.ts';
import { nameInOrder, nameText } from '../../core/text/names.ts';
import { OrderedList } from '../../store/contacts/ordered-list.ts';
import type { Person } from '../records.ts';

const { compare } = new Intl.Collator();
const { compare: compareLetters } = new Intl.Collator(undefined, { sensitivity: 'base' });

/** The text by which people are sorted: the names in the user's order, without a blank between them. */
export function sortName(contact: Person): string {
  const { first, last } = nameInOrder(contact);
  return first + last || contact._searchString?.split(' ', 1)[0] || '';
}

export function compareNames(a: string, b: string): number {
  return compare(a, b);
}

/** Whether the person's name, as it is shown, begins with the letters, whatever their case and accents. */
export function beginsWith(contact: Person, letters: string): boolean {
  return compareLetters(nameText(contact).slice(0, letters.length), letters) === 0;
}

/** This many people are always kept, even if they aren't in any list any more. */
const SPARE = 1000;

interface Entry {
  contact: Person;
  name: string;
  /** Puts people of the same name in the order in which they came. */
  turn: number;
  place: number;
}

/**
 * Everybody whom a list has shown, sorted by name. Sorting tens of thousands by a language's rules is too slow for a
 * keystroke. So they are sorted once, and any selection of them is sorted by their positions.
 */
export class NameOrder {
  private readonly entries = new Map<unknown, Entry>();
  private sorted = new OrderedList<Entry>(compareEntries);
  private placed: readonly Entry[] = [];
  private turns = 0;
  private lastNameFirst = isLastNameFirst();
  private longest = 0;

  /** Sorts in place. */
  sort(contacts: Person[]): void {
    this.longest = Math.max(this.longest, contacts.length);
    const isOutdated = this.lastNameFirst !== isLastNameFirst();
    if (isOutdated || this.entries.size > 2 * this.longest + SPARE) this.forget();
    const entries = contacts.map((contact) => this.entryOf(contact));
    const sorted = this.sorted.read();
    if (sorted !== this.placed) for (const [place, entry] of sorted.entries()) entry.place = place;
    this.placed = sorted;

    // Numbers sort faster than people. Each holds a place in the order, and where its person stands now.
    const { length } = entries;
    const places = Float64Array.from(entries, ({ place }, at) => place * length + at).sort();
    for (const [at, place] of places.entries()) contacts[at] = entries[place % length]!.contact;
  }

  /** The person's place among people who were sorted here; -1 when they aren't there. */
  indexOf(sorted: readonly Person[], id: string): number {
    const place = this.entries.get(id)?.place;
    let [from, to] = [0, place === undefined ? 0 : sorted.length];
    while (from < to) {
      const middle = (from + to) >> 1;
      const found = this.entries.get(keyOf(sorted[middle]!))!.place;
      if (found === place) return sorted[middle]!.id === id ? middle : -1;
      if (found < place!) from = middle + 1;
      else to = middle;
    }
    return -1;
  }

  /** Begins anew, when the user wants the names the other way round, or most people here have left the lists. */
  private forget(): void {
    this.lastNameFirst = isLastNameFirst();
    this.entries.clear();
    this.sorted = new OrderedList(compareEntries);
  }

  private entryOf(contact: Person): Entry {
    const known = this.entries.get(keyOf(contact));
    if (known?.contact === contact) return known;
    const name = sortName(contact);
    if (known?.name === name) {
      known.contact = contact;
      return known;
    }
    if (known) this.sorted.remove(known);
    const entry = { contact, name, turn: this.turns++, place: 0 };
    this.entries.set(keyOf(contact), entry);
    this.sorted.add(entry);
    return entry;
  }
}

function keyOf(contact: Person): unknown {
  return contact.id || contact;
}

function compareEntries(a: Entry, b: Entry): number {
  return compare(a.name, b.name) || a.turn - b.turn;
}

function isLastNameFirst(): boolean {
  return Boolean(getSetting('reverseNameOrdering'));
}
