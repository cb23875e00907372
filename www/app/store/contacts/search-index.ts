import { minBy } from 'es-toolkit';
import { hasPhone, place, priorityAt, rank, type Card, type Reading } from './rank.ts';
import { TextColumn } from './text-column.ts';
import { unpublishedNumbers } from '../../core/text/unpublished-numbers.ts';

/** The people in whom a word was found. */
interface Hits {
  word: string;
  /** Where the word was found in each person, by slot. */
  places: Uint8Array;
  /** The slots of all who have the word, in ascending order. */
  slots: number[];
}

/** Above this share of the people, it is faster to read the columns as a whole than person by person. */
const MANY = 0.4;

/** A whole directory, made ready to be searched at each key. */
export class SearchIndex {
  private readonly cards: readonly Card[];
  private readonly reading: Reading;
  private readonly names: TextColumn;
  private readonly others: TextColumn;
  private readonly phones: TextColumn;
  /**
   * The last search's result. Most keystrokes only add a letter: only those who had the shorter word can have the
   * longer.
   */
  private last = { hits: [] as Hits[], unpublished: unpublishedNumbers() };

  constructor(cards: readonly Card[], reading: Reading) {
    this.cards = cards;
    this.reading = reading;
    this.names = new TextColumn(cards.map(({ names }) => names));
    this.others = new TextColumn(cards.map(({ others }) => others));
    this.phones = new TextColumn(cards.map(({ phones }) => phones.join(' ')));
    for (const [slot, card] of cards.entries()) card.slot = slot;
  }

  /**
   * `rankOf` answers what `rank` says of a card; those that came after the index was made are looked at one by one.
   * `groups` are those of the list who match, by rank and in the list's order.
   */
  search<Listed extends Card>(words: readonly string[], list: readonly Listed[]) {
    const hits = this.hitsOf(words);
    const finds = hits.map(({ places }) => places);
    const { slots } = minBy(hits, (each) => each.slots.length)!;
    const priorities = new Int8Array(this.cards.length).fill(-1);
    for (const slot of slots) priorities[slot] = priorityAt(slot, finds, this.cards, words, this.reading);

    const rankOf = (card: Card) => (card.slot < 0 ? rank(card, words, this.reading) : priorities[card.slot]!);
    const groups: Listed[][] = [[], [], [], []];
    const sortIn = (card: Listed, priority: number) => priority >= 0 && groups[priority]!.push(card);
    // If the list is the indexed one, the index knows everybody, and nobody is looked at one by one.
    if (list === this.cards) for (const slot of slots) sortIn(list[slot]!, priorities[slot]!);
    else for (const card of list) sortIn(card, rankOf(card));
    return { rankOf, groups };
  }

  private hitsOf(words: readonly string[]): Hits[] {
    const unpublished = unpublishedNumbers();
    const known = unpublished === this.last.unpublished ? this.last.hits : [];
    const hits = words.map((word) => {
      const shorter = known.find((each) => word.includes(each.word));
      if (shorter?.word === word) return shorter;
      const isFew = shorter && shorter.slots.length < MANY * this.cards.length;
      return isFew ? this.among(shorter.slots, word) : this.amongAll(word);
    });
    this.last = { hits, unpublished };
    return hits;
  }

  private among(slots: readonly number[], word: string): Hits {
    const places = new Uint8Array(this.cards.length);
    const beginning = `\n${word}`;
    for (const slot of slots) {
      const names = this.names.at(slot);
      if (names.includes(word)) places[slot] = names.includes(beginning) ? place.BEGINS : place.INSIDE;
      else if (this.isElsewhere(slot, word)) places[slot] = place.ELSEWHERE;
    }
    return { word, places, slots: slots.filter((slot) => places[slot]) };
  }

  private isElsewhere(slot: number, word: string): boolean {
    if (this.others.at(slot).includes(word)) return true;
    return this.phones.at(slot).includes(word) && hasPhone(this.cards[slot]!, word);
  }

  private amongAll(word: string): Hits {
    const places = new Uint8Array(this.cards.length);
    // Digits that occur in no private number need no check for each person.
    const isOpen = /^[\d*+]+$/.test(word) && !unpublishedNumbers().some((number) => number.includes(word));
    this.phones.each(word, (slot) => {
      if (isOpen || hasPhone(this.cards[slot]!, word)) places[slot] = place.ELSEWHERE;
    });
    this.others.each(word, (slot) => (places[slot] = place.ELSEWHERE));
    this.names.each(word, (slot) => (places[slot] = place.INSIDE));
    this.names.each(`\n${word}`, (slot) => (places[slot] = place.BEGINS));
    const slots: number[] = [];
    for (let slot = 0; slot < places.length; slot++) if (places[slot]) slots.push(slot);
    return { word, places, slots };
  }
}
