import type { Deferred } from '../../core/deferred.ts';
import type { LineContainer } from '../containers/line/LineContainer.ts';
import type { ContactContent } from '../person/ContactContent.ts';
import type { ItemOptions, Person } from '../records.ts';

export interface ContactsListOptions extends Pick<ItemOptions, 'chatSelect' | 'shortcutSelect' | 'select'> {
  rowClass?: string;
  /** Under this name the list watches the presence of those whom it shows; without one, nobody's. */
  observer?: string;
  /** Hears of each row that has been filled anew. */
  onRow?(row: ContactRow, contact: Person | undefined): void;
  /** Leaves out the letters at the side. */
  noIndex?: boolean;
  /** Sorts the people by name. */
  alphabetical?: boolean;
  /** What screen readers call the list. */
  label?: string;
}

/** A row of the list. It shows somebody else whenever the list moves. */
export interface ContactRow extends LineContainer<ContactContent> {
  el: HTMLElement;
  currentIndex: number;
}

/** People in any number, in a scrolling list with few rows. */
export declare class ContactsList {
  readonly element: HTMLElement;
  /** Hears which row was chosen; the event is missing when nobody pressed it, the row when there is none. */
  selectHandler: ((row?: ContactRow, event?: Event, index?: number) => void) | undefined;

  constructor(container: HTMLElement, options?: ContactsListOptions);
  /** Shows other people. The list stays where it is. */
  setContacts(contacts: Person[]): void;
  /** Draws somebody's row anew. */
  updateContact(contact: Person): void;
  getContacts(): readonly Person[];
  /** Where somebody stands; -1 for nobody in the list. */
  indexOf(id: string): number;
  /** The window, or the list's place in it, has another size. */
  onSize(): void;
  /** Who has a row now; `last` is not included. */
  activeRange(): { first: number; last: number };
  /** Brings the row into view and chooses it. */
  setIndex(index: number): void;
  /** Whose row opened the page beside the list. */
  getHighlightedIndex(): number | undefined;
  /** To the first row at once, or visibly. */
  resetScroll(): void;
  scrollToTop(): void;
  /** Brings the row into view and answers it; for -1 it answers null and leaves the list where it is. */
  highlightElement(index: number, answer: Deferred<ContactRow | null>): void;
}
