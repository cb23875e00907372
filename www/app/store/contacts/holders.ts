/** Finds items by a key that several may share. Most don't: those stand in the map without a list around them. */
export class Holders<Item> {
  private readonly held = new Map<string, Item | Item[]>();

  get(key: string | undefined): readonly Item[] {
    const held = key ? this.held.get(key) : undefined;
    return held === undefined ? [] : Array.isArray(held) ? held : [held];
  }

  has(key: string): boolean {
    return this.held.has(key);
  }

  add(key: string | undefined, item: Item): void {
    if (!key) return;
    const held = this.held.get(key);
    if (held === undefined) this.held.set(key, item);
    else if (Array.isArray(held)) held.push(item);
    else this.held.set(key, [held, item]);
  }

  remove(key: string | undefined, item: Item): void {
    if (!key) return;
    const remaining = this.get(key).filter((other) => other !== item);
    if (remaining.length) this.held.set(key, remaining);
    else this.held.delete(key);
  }

  clear(): void {
    this.held.clear();
  }
}
