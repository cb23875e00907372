import type { GestureEvent } from '../../core/input/gestures.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { makeContent } from '../registry.ts';
import { Chooser, type SelectHandler } from '../../widgets/dialogs/chooser.ts';
import { DeleteSlider } from '../../widgets/swiping/delete-slider.ts';

/** A record that may be about a person. */
interface WithContact {
  contact?: { login?: string } | null;
}

/** A presence update, as rows hear of it. */
export type PresenceEvent = Event & { vorlpresence: { id: string } };

/** What draws one row. */
export interface ListItem {
  createUI(element: HTMLElement): void;
  updatePresence(event: PresenceEvent): void;
  /** Draws the texts anew. */
  setInformation(): void;
  /** Without a mode, into the other one. */
  editModeToggled(editMode?: boolean): void;
}

/** Which people a search finds. */
interface Query {
  matches(contact: unknown): unknown;
}

const BORDER = 1;

/**
 * A list of records about people: calls, conversations, channels. It draws one row for each, passes presence
 * updates on to the rows of the person, and can be edited. Searching is up to the lists that derive from it.
 */
export class FilteredContactList<Item extends object = object> {
  readonly container: HTMLElement;
  chooser!: Chooser<Item>;
  slider: DeleteSlider<Item> | undefined;
  className = '';
  currentQuery = '';
  contactQuery: Query | undefined;
  /** What the query finds, and the rest. */
  filteredList: Item[] = [];
  notCurrentlyDisplayed: Item[] = [];

  private unfilteredList: Item[] | undefined;
  /** The rows of each login. */
  private readonly presenceMap = new Map<string, Set<HTMLElement>>();
  private readonly logins = new WeakMap<HTMLElement, string>();
  private readonly items = new WeakMap<HTMLElement, ListItem>();

  constructor(container: HTMLElement) {
    this.container = container;
  }

  /** The list appears with `setVisibility`. */
  createList(onSelect: SelectHandler): void {
    this.chooser = new Chooser<Item>(this.container, []);
    this.chooser.alwaysSelect = true;
    this.chooser.selectHandler = onSelect;
    this.chooser.itemRenderFunc = (row, item) => this.render(row, item);
    this.setVisibility(false);
  }

  /** Draws the rows anew if the records, or their order, have changed, and tells whether they have. */
  setList(list: readonly Item[], className = ''): boolean {
    const before = this.unfilteredList;
    const isChanged = before?.length !== list.length || list.some((item, index) => item !== before![index]);
    if (!isChanged) return false;
    this.unfilteredList = [...list];
    this.filteredList = [];
    this.notCurrentlyDisplayed = [];
    this.className = className;
    this.fill(this.unfilteredList);
    return true;
  }

  fill(list: readonly Item[]): void {
    this.presenceMap.clear();
    this.chooser.list = [...list];
    this.chooser.fill(this.className);
    this.fillSlider();
  }

  private fillSlider(): void {
    this.slider?.fill(this.chooser, METRICS.general.contactElementHeight, BORDER, true, undefined, true);
  }

  /** Shows what the query finds, and counts it. */
  filter(_query: string): number {
    return 0;
  }

  updateList(list: readonly Item[]): void {
    this.unfilteredList = [...list];
    this.filter(this.currentQuery);
  }

  /** Puts new records first. Those about nobody are left out. */
  addItems(items: readonly (Item & WithContact)[]): void {
    if (!this.unfilteredList) return;
    for (const item of items) {
      if (!item.contact) continue;
      this.unfilteredList.unshift(item);
      if (!this.contactQuery) continue;
      const isFound = Boolean(this.contactQuery.matches(item.contact));
      (isFound ? this.filteredList : this.notCurrentlyDisplayed).unshift(item);
    }
    this.chooser.updateOrderedList([...(this.contactQuery ? this.filteredList : this.unfilteredList)]);
  }

  toggleVisibility(): void {
    this.setVisibility(Boolean(this.container.hidden));
  }

  setVisibility(visible: boolean): void {
    this.container.hidden = !visible;
  }

  render(row: HTMLElement, item: Item): void {
    const drawn = this.makeItem(item);
    if (!drawn) return;
    this.items.set(row, drawn);
    this.addToPresenceMap(item, row);
    drawn.createUI(row);
  }

  /** What draws the record's row. */
  protected makeItem(item: Item): ListItem | undefined {
    return makeContent(item, 'CALL', 'LINE');
  }

  /** What has drawn the row. */
  protected itemOf(row: HTMLElement | undefined): ListItem | undefined {
    return row && this.items.get(row);
  }

  addToPresenceMap({ contact }: WithContact, row: HTMLElement): void {
    const login = contact?.login ?? '';
    this.logins.set(row, login);
    if (!login) return;
    const rows = this.presenceMap.get(login) ?? new Set();
    this.presenceMap.set(login, rows.add(row));
  }

  handlePresenceUpdate(event: PresenceEvent): void {
    const login = event.vorlpresence.id;
    for (const row of this.presenceMap.get(login) ?? []) {
      // A row may have been drawn anew for somebody else.
      if (this.logins.get(row) === login) this.itemOf(row)?.updatePresence(event);
    }
  }

  selectItem(index = 0, event?: GestureEvent): void {
    if (this.getItems().length > 0) this.chooser.setIndex(index, event);
  }

  /** Shows marks beside the rows while the list is edited. The callback hears whether the user meant it. */
  addDeleteSlider(container: HTMLElement, footerParent: Node, onFinish: (done: boolean) => void): void {
    this.slider = new DeleteSlider<Item>(container);
    this.slider.addFooter(footerParent, onFinish);
    this.fillSlider();
  }

  /** The button rests until its owner enables it again. */
  enterEditMode(editButton?: { enable(enabled: boolean): void }): void {
    this.slider?.setActive(true, editButton);
  }

  exitEditMode(): void {
    this.slider?.setActive(false);
    this.slider?.refill();
  }

  getDeletedItems(): Item[] {
    return this.slider?.deletedItems() ?? [];
  }

  toggleElementsEditMode(editMode?: boolean): void {
    for (const row of this.chooser.elements) this.itemOf(row)?.editModeToggled(editMode);
  }

  /** The records on the screen. */
  getItems(): Item[] {
    return this.chooser.list;
  }

  getUnfilteredList(): readonly Item[] | undefined {
    return this.unfilteredList;
  }

  /** Where the record is on the screen; -1 when it isn't. */
  contains(item: Item): number {
    return this.getItems().indexOf(item);
  }

  removeItem(item: Item): void {
    const index = this.contains(item);
    if (index < 0) return;
    this.removeIndex(index);
    this.removeFromItemMap(item);
  }

  removeIndex(index: number): void {
    this.chooser.splice(index, 1);
  }

  /** For lists that find their rows by other means as well. */
  protected removeFromItemMap(_item: Item): void {}

  /** Draws the row's texts anew. */
  updateIndex(index: number): void {
    this.itemOf(this.chooser.elements[index])?.setInformation();
  }
}
