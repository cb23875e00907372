import { hasPhone, place, priorityAt, rank, type Card, type Reading } from './rank.ts';
import { TextColumn } from './text-column.ts';
import { unpublishedNumbers } from '../../core/text/unpublished-numbers.ts';

/** A whole directory, made ready to be searched at each key. */
export class SearchIndex {
  private readonly cards: readonly Card[];
  private readonly reading: Reading;
  private readonly names: TextColumn;
  private readonly others: TextColumn;
  private readonly phones: TextColumn;

  constructor(cards: readonly Card[], reading: Reading) {
    this.cards = cards;
    this.reading = reading;
    this.names = new TextColumn(cards.map(({ names }) => names));
    this.others = new TextColumn(cards.map(({ others }) => others));
    this.phones = new TextColumn(cards.map(({ phones }) => phones.join(' ')));
    for (const [slot, card] of cards.entries()) card.slot = slot;
  }

  /** Answers what `rank` says of a card. Those that came after the index was made are looked at one by one. */
  ranking(words: readonly string[]): (card: Card) => number {
    const priorities = this.priorities(words);
    return (card) => (card.slot < 0 ? rank(card, words, this.reading) : priorities[card.slot]!);
  }

  private priorities(words: readonly string[]): Int8Array {
    const finds = words.map((word) => this.find(word));
    const priorities = new Int8Array(this.cards.length);
    for (let slot = 0; slot < priorities.length; slot++) {
      priorities[slot] = priorityAt(slot, finds, this.cards, words, this.reading);
    }
    return priorities;
  }

  private find(word: string): Uint8Array {
    const found = new Uint8Array(this.cards.length);
    // Digits that are in no private number need no closer look at whose they are.
    const isOpen = /^[\d*+]+$/.test(word) && !unpublishedNumbers().some((number) => number.includes(word));
    this.phones.each(word, (slot) => {
      if (isOpen || hasPhone(this.cards[slot]!, word)) found[slot] = place.ELSEWHERE;
    });
    this.others.each(word, (slot) => (found[slot] = place.ELSEWHERE));
    this.names.each(word, (slot) => (found[slot] = place.INSIDE));
    this.names.each(`\n${word}`, (slot) => (found[slot] = place.BEGINS));
    return found;
  }
}
