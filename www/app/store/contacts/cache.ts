import { roof } from '../../core/roof.ts';
import { isEqual, omit } from 'es-toolkit';
import { Messenger, type Message } from '../../core/bus.ts';
import { LOG } from '../../core/log.ts';
import { addressKey, compareCodeUnits } from '../../core/text/names.ts';
import { pause } from '../../core/utils/waiting.ts';
import { ContactHelper } from './helper.ts';
import { ContactQuery, currentReading, MARKED, NO_MARKS, type Searchable } from './query.ts';
import { cardOf, type Card, type Reading } from './rank.ts';
import type { ContactFull, ContactLite } from './types.ts';
import { Holders } from './holders.ts';
import { OrderedList } from './ordered-list.ts';
import { PHONE_CACHE } from '../numbers/phone-index.ts';
import { SearchIndex } from './search-index.ts';

const TAG = 'ContactCache';

/** The first `turn` of ids that are no whole numbers: above all those that are. */
const FIRST_TURN = 2 ** 32;

/** Up to this many contacts may be missing from the search index: looking at them one by one takes no time. */
const FEW = 1000;

interface Kept extends Card<ContactLite> {
  /**
   * The contact's place among all: ids that are whole numbers come first, by value, then the others as they were
   * added.
   */
  readonly turn: number;
}

type ChangeMessage = 'contactsmodel' | 'devcontacts';

/** What a cache of contacts tells on the bus. */
export type ContactChange =
  { type: 'contact'; data: ContactLite } | { type: 'list' | 'syncdone' | 'syncfailed' | 'loadfinished' };

/** The contacts of one source, ready for lists, searches and look-ups at any moment. */
export class ContactCache {
  /** The name of the bus messages that tell of changes. */
  readonly changeMessage: ChangeMessage;

  private readonly kept = new Map<string, Kept>();
  private readonly byLogin = new Holders<Kept>();
  private readonly byEmail = new Holders<Kept>();
  private readonly byGuid = new Holders<Kept>();
  private readonly byText = new OrderedList<Kept>(compareTexts);
  private readonly byName = new OrderedList<Kept>(compareNames);
  /** The contacts in which the last query has marked what matched. */
  private marked: readonly ContactLite[] = [];
  private reading = currentReading();
  private index = new SearchIndex([], this.reading);
  /** How many contacts have come since the search index was made. */
  private unindexed = 0;
  private turns = FIRST_TURN;

  constructor(changeMessage: ChangeMessage) {
    this.changeMessage = changeMessage;
  }

  postMsg(change: ContactChange): void {
    Messenger.postBroadcastMessage(this.message(change));
  }

  private message(change: ContactChange): Message {
    return { name: this.changeMessage, ...change };
  }

  /** Takes in contacts from the server, and gives their lite records in the same order. */
  updateMulti(contacts: readonly ContactFull[], quiet = false): ContactLite[] {
    LOG.d(TAG, `updateMulti(${contacts.length}, ${quiet})`);
    const known: ContactLite[] = [];
    const taken = contacts.map((contact) => {
      const lite = ContactHelper.processContact(contact);
      ContactHelper.updatePNI(lite);
      const before = this.put(lite);
      if (before) known.push(lite);
      releasePresence(before?.login, lite.login);
      return lite;
    });
    // One timer for all contacts: a sync may bring back thousands.
    if (known.length) {
      setTimeout(() => {
        for (const lite of known)
          Messenger.sendBroadcastMessage(this.message({ type: 'contact', data: lite }));
      });
    }
    if (known.length < taken.length && !quiet) this.postMsg({ type: 'list' });
    return taken;
  }

  /** Takes in a stored contact whose lite record is missing or out of date. */
  loaded(full: ContactFull, prefix: string): ContactLite {
    const lite = ContactHelper.processContact(full, prefix);
    this.put(lite);
    return lite;
  }

  /** Takes in a stored record as it is. */
  loadedLite(lite: ContactLite): void {
    this.put(lite);
  }

  /** The whole address book of the device. */
  updatePersonal(contacts: readonly ContactFull[]): readonly ContactLite[] {
    LOG.d(TAG, `updatePersonal(${contacts.length})`);
    const gone = new Set(this.kept.keys());
    let isListChanged = false;
    for (const contact of contacts) {
      gone.delete(contact.id);
      const lite = ContactHelper.processContact(contact);
      const before = this.get(lite.id);
      if (before && isSameContact(before, lite)) continue;
      this.put(lite);
      if (before) this.postMsg({ type: 'contact', data: lite });
      else isListChanged = true;
    }
    for (const id of gone) this.remove(id);
    if (isListChanged || gone.size) this.postMsg({ type: 'list' });
    return this.getAll();
  }

  addPersonal(contact: ContactFull): ContactLite {
    const lite = ContactHelper.processContact(contact);
    this.put(lite);
    this.postMsg({ type: 'list' });
    return lite;
  }

  /** Removes the contacts and gives the ids that were really there. Posts no message. */
  deleteContacts(ids: Iterable<string>): string[] {
    const deleted = [...ids].filter((id) => this.kept.has(id));
    for (const id of deleted) {
      ContactHelper.removeImage(this.get(id)!).catch(() => {});
      this.remove(id);
    }
    return deleted;
  }

  release(): void {
    for (const id of this.kept.keys()) this.remove(id);
  }

  count(): number {
    return this.kept.size;
  }

  get(id: string): ContactLite | null {
    return this.kept.get(id)?.contact ?? null;
  }

  ids(): Iterable<string> {
    return this.kept.keys();
  }

  /** All contacts, sorted by the text in which searches look. */
  getAll(): ContactLite[] {
    return this.byText.read().map(({ contact }) => contact);
  }

  query(text: string, skip?: number, max?: number, all?: boolean): ContactLite[] {
    for (const contact of this.marked) contact.highlightSection = NO_MARKS;
    const found = new ContactQuery(text).search(this.sort(), skip, max, all);
    this.marked = found.slice(0, MARKED);
    return found;
  }

  /**
   * Brings the sorted lists and the search index up to date. The first time takes too long for a keystroke, so
   * the loading of the contacts ends with it.
   */
  sort(): Searchable<ContactLite> {
    this.follow(currentReading());
    const byName = this.byName.read();
    if (this.unindexed > Math.max(FEW, byName.length / 20)) {
      this.index = new SearchIndex(byName, this.reading);
      this.unindexed = 0;
    }
    return { cards: this.byText.read(), byName, index: this.index };
  }

  /**
   * Prepares the two sorted lists for `sort` after thousands of contacts have come, with a pause after each for
   * the page.
   */
  async presort(): Promise<void> {
    if (this.unindexed <= FEW) return;
    for (const list of [this.byName, this.byText]) {
      list.read();
      await pause(0);
    }
  }

  /** Reads all contacts anew when the user's order of names or the call server's rules for numbers have changed. */
  private follow(reading: Reading): void {
    if (isEqual(reading, this.reading)) return;
    this.reading = reading;
    for (const card of this.kept.values()) {
      this.takeOut(card);
      this.putIn(card.contact, card.turn);
    }
  }

  /** The contact with this login; of several, the one that was added last. */
  getByLogin(login: string): ContactLite | null {
    return inTurn(this.byLogin.get(addressKey(login))).at(-1)?.contact ?? null;
  }

  getByFerrunGuid(guid: string): ContactLite | null {
    return inTurn(this.byGuid.get(addressKey(guid))).at(-1)?.contact ?? null;
  }

  /** All contacts with this address, the most likely owner first: somebody of the user's own node, if there is one. */
  getAllByPrimaryEmail(address: string): ContactLite[] {
    let holder: Kept | undefined;
    const others: Kept[] = [];
    for (const card of inTurn(this.byEmail.get(addressKey(address)))) {
      if (!holder) {
        holder = card;
      } else if (holder.contact.id.includes('#')) {
        others.push(holder);
        holder = card;
      } else {
        others.push(card);
      }
    }
    return holder ? [holder, ...others].map(({ contact }) => contact) : [];
  }

  removeFerrunGuids(): void {
    for (const { contact } of this.kept.values()) delete contact.ferrunGuid;
    this.byGuid.clear();
  }

  /** Puts the contact in and gives the record that it replaces. */
  private put(contact: ContactLite): ContactLite | undefined {
    const before = this.kept.get(contact.id);
    if (before) this.takeOut(before);
    // Before all else, as it takes private numbers out of what the contact is found by.
    PHONE_CACHE.addContact(contact);
    this.putIn(contact, before?.turn ?? this.turnOf(contact.id));
    return before?.contact;
  }

  private putIn(contact: ContactLite, turn: number): void {
    const card: Kept = { ...cardOf(contact, this.reading), turn };
    this.kept.set(contact.id, card);
    this.byLogin.add(addressKey(contact.login), card);
    this.byEmail.add(addressKey(contact.primaryEmail), card);
    this.byGuid.add(addressKey(contact.ferrunGuid), card);
    this.byText.add(card);
    this.byName.add(card);
    this.unindexed++;
  }

  private remove(id: string): void {
    const card = this.kept.get(id);
    if (!card) return;
    this.takeOut(card);
    this.kept.delete(id);
    PHONE_CACHE.removeContact(card.contact, id);
  }

  private takeOut(card: Kept): void {
    const { contact } = card;
    this.byLogin.remove(addressKey(contact.login), card);
    this.byEmail.remove(addressKey(contact.primaryEmail), card);
    this.byGuid.remove(addressKey(contact.ferrunGuid), card);
    this.byText.remove(card);
    this.byName.remove(card);
  }

  private turnOf(id: string): number {
    const isNumber = /^(0|[1-9]\d{0,9})$/.test(id) && Number(id) < FIRST_TURN;
    return isNumber ? Number(id) : this.turns++;
  }
}

function compareTexts(a: Kept, b: Kept): number {
  return compareCodeUnits(a.contact._searchString, b.contact._searchString) || a.turn - b.turn;
}

function compareNames(a: Kept, b: Kept): number {
  return compareCodeUnits(a.sortName, b.sortName) || compareTexts(a, b);
}

function inTurn(cards: readonly Kept[]): readonly Kept[] {
  return cards.length > 1 ? cards.toSorted((a, b) => a.turn - b.turn) : cards;
}

/** Compares two contacts without the fields that lists and searches write into them. */
export function isSameContact(a: ContactLite, b: ContactLite): boolean {
  const bare = (contact: ContactLite) => omit(contact, ['highlightSection', 'checkedImageUpdate']);
  return isEqual(bare(a), bare(b));
}

/** Ends the presence subscription of a login that has changed. Its last state would otherwise stay for ever. */
function releasePresence(before?: string, now?: string): void {
  if (!before || !now || before === now) return;
  LOG.d(TAG, "updateMulti -> a user's login has been changed");
  roof.PRESENCE.releasePresences(null, [before]).catch(() => {});
}
