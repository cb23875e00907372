import { nameInOrder } from '../core/utils/names.ts';
import { searchableEntries } from './contactMarks.ts';
import type { ContactLite, ExternalContact } from './contactTypes.ts';
import { isUnpublished } from './unpublishedNumbers.ts';

export type Listed = ContactLite | ExternalContact;

/** A contact as searches read it: worked out once, so that a key costs little more than tests for substrings. */
export interface Card<Contact extends Listed = Listed> {
  readonly contact: Contact;
  /** First and last name in lower case, a line break before each. Whoever has none goes by the company. */
  readonly names: string;
  readonly isNamed: boolean;
  /** All else that he is found by, but for the numbers: they may become private at any time. */
  readonly others: string;
  readonly phones: readonly string[];
  /** By this, lists are sorted. */
  readonly sortName: string;
  /** Where the search index has him; -1 while it doesn't. */
  slot: number;
}

/** How the user sees names, and what the call server says of numbers. */
export interface Reading {
  readonly lastNameFirst: boolean;
  readonly tellsDeviceClass: boolean;
}

export function cardOf<Contact extends Listed>(contact: Contact, reading: Reading): Card<Contact> {
  const { lastNameFirst, tellsDeviceClass } = reading;
  const { firstName, lastName, _searchList = [] } = contact;
  const isNamed = Boolean(firstName || lastName);
  const names = ['', '', ''];
  const others: string[] = [];
  const phones: string[] = [];
  for (const entry of tellsDeviceClass ? searchableEntries(_searchList) : _searchList) {
    const value = entry[0];
    const kind = entry[2];
    if (kind === 'phone' && !tellsDeviceClass) phones.push(value);
    else if (kind === 'firstName') names[lastNameFirst ? 2 : 1] = value;
    else if (kind === 'lastName') names[lastNameFirst ? 1 : 2] = value;
    else if (kind === 'companyName' && !isNamed) names[1] = value;
    else others.push(value);
  }
  const { first, last } = nameInOrder(contact, true);
  return {
    contact,
    names: names.join(' \n'),
    isNamed,
    others: others.join(' '),
    phones,
    sortName: lastNameFirst ? last + first : first + last,
    slot: -1,
  };
}

/**
 * How well a contact answers the words, the longest of which come first: 0 when two of them have each found a name of
 * their own and one begins it, 1 when one begins a name, 2 inside a name, 3 elsewhere; -1 when one isn't there.
 */
export function rank(card: Card, words: readonly string[], { tellsDeviceClass }: Reading): number {
  const { names, isNamed } = card;
  let free: string[] | undefined;
  let taken = 0;
  let best = words.length ? 3 : -1;
  for (const word of words) {
    if (!names.includes(word)) {
      if (!isElsewhere(card, word)) return -1;
      continue;
    }
    if (isNamed && words.length > 1) {
      free ??= names.split(' ');
      const name = free.findLastIndex((each) => each.includes(word));
      if (name >= 0) taken += free.splice(name, 1).length;
      // The same word twice wants two names, or to be found elsewhere too.
      else if (!tellsDeviceClass && !isElsewhere(card, word)) return -1;
    }
    if (best > 0) best = Math.min(best, names.includes(`\n${word}`) ? (taken > 1 ? 0 : 1) : 2);
  }
  return best;
}

function isElsewhere(card: Card, word: string): boolean {
  return card.others.includes(word) || hasPhone(card, word);
}

export function hasPhone({ phones }: Card, word: string): boolean {
  return phones.some((phone) => phone.includes(word) && !isUnpublished(phone));
}
