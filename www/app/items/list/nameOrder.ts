import { nameInOrder } from '../../core/utils/names.ts';
import { get as getSetting } from '../../server/settings/values.ts';
import { OrderedList } from '../../store/orderedList.ts';
import type { Person } from '../records.ts';

const { compare } = new Intl.Collator();

/** What somebody is sorted by: the names in the user's order, without a blank between them. */
export function sortName(contact: Person): string {
  const { first, last } = nameInOrder(contact);
  return first + last || contact._searchString?.split(' ', 1)[0] || '';
}

export function compareNames(a: string, b: string): number {
  return compare(a, b);
}

interface Entry {
  contact: Person;
  name: string;
  /** Later ones of the same name come behind earlier ones. */
  turn: number;
  place: number;
}

/**
 * Everybody whom a list has shown, in the order of their names. Sorting tens of thousands as a language does takes
 * longer than a key may: they are sorted once, and any part of them is put in order by their places.
 */
export class NameOrder {
  private readonly entries = new Map<unknown, Entry>();
  private sorted = new OrderedList<Entry>(compareEntries);
  private placed: readonly Entry[] = [];
  private turns = 0;
  private lastNameFirst = isLastNameFirst();

  /** Sorts in place. */
  sort(contacts: Person[]): void {
    this.follow();
    for (const contact of contacts) this.takeIn(contact);
    const sorted = this.sorted.read();
    if (sorted !== this.placed) for (const [place, entry] of sorted.entries()) entry.place = place;
    this.placed = sorted;

    // Numbers sort faster than people. Each holds a place and where its person stands now.
    const { length } = contacts;
    const places = Float64Array.from(
      contacts,
      (contact, at) => this.entryOf(contact)!.place * length + at,
    ).sort();
    const before = contacts.slice();
    for (const [at, place] of places.entries()) contacts[at] = before[place % length]!;
  }

  /** The user may want the names the other way round. */
  private follow(): void {
    const lastNameFirst = isLastNameFirst();
    if (lastNameFirst === this.lastNameFirst) return;
    this.lastNameFirst = lastNameFirst;
    this.entries.clear();
    this.sorted = new OrderedList(compareEntries);
  }

  private takeIn(contact: Person): void {
    const entry = this.entryOf(contact);
    if (entry?.contact === contact) return;
    const name = sortName(contact);
    if (entry?.name === name) {
      entry.contact = contact;
      return;
    }
    if (entry) this.sorted.remove(entry);
    const added = { contact, name, turn: this.turns++, place: 0 };
    this.entries.set(contact.id || contact, added);
    this.sorted.add(added);
  }

  private entryOf(contact: Person): Entry | undefined {
    return this.entries.get(contact.id || contact);
  }
}

function compareEntries(a: Entry, b: Entry): number {
  return compare(a.name, b.name) || a.turn - b.turn;
}

function isLastNameFirst(): boolean {
  return Boolean(getSetting('reverseNameOrdering'));
}
