/**
 * A list that is always in order, for tens of thousands of items that come and go: changes are merged in when the
 * list is next read.
 */
export class OrderedList<Item> {
  private readonly compare: (a: Item, b: Item) => number;
  private items: Item[] = [];
  private readonly added = new Set<Item>();
  private readonly removed = new Set<Item>();

  /** `compare` must never find two items equal, or their order would depend on how they came. */
  constructor(compare: (a: Item, b: Item) => number) {
    this.compare = compare;
  }

  add(item: Item): void {
    if (!this.removed.delete(item)) this.added.add(item);
  }

  remove(item: Item): void {
    if (!this.added.delete(item)) this.removed.add(item);
  }

  /** The items in order. The array stays the same one until something changes. */
  read(): readonly Item[] {
    if (this.added.size || this.removed.size) this.items = this.merged();
    this.added.clear();
    this.removed.clear();
    return this.items;
  }

  private merged(): Item[] {
    const fresh = [...this.added].sort(this.compare);
    const merged: Item[] = [];
    let next = 0;
    for (const item of this.items) {
      if (this.removed.has(item)) continue;
      while (next < fresh.length && this.compare(fresh[next]!, item) < 0) merged.push(fresh[next++]!);
      merged.push(item);
    }
    while (next < fresh.length) merged.push(fresh[next++]!);
    return merged;
  }
}
