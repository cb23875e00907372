import type { CategoryRecord } from '../../meet/channels/record.ts';

/** What the user has changed in the editor and not yet saved. The model's records stay as they are. */
export class CategoryEdits {
  private existing: readonly CategoryRecord[];
  /** The names of all categories that the user sees, by id. */
  private readonly names: Map<number, string>;
  private lastId: number;

  constructor(existing: readonly CategoryRecord[]) {
    this.existing = existing;
    this.names = new Map(existing.map(({ id, name }) => [id, name]));
    this.lastId = Math.max(0, ...this.names.keys());
  }

  /** All categories that the user sees. */
  get categories(): CategoryRecord[] {
    return [...this.names].map(([id, name]) => ({ id, name }));
  }

  get isEmpty(): boolean {
    return this.names.size === 0;
  }

  /** Whether two names are the same. Case and blanks count. */
  get hasDuplicate(): boolean {
    return new Set(this.names.values()).size < this.names.size;
  }

  /** Adds a category, unless its name is taken. */
  add(name: string): CategoryRecord | undefined {
    if ([...this.names.values()].includes(name)) return undefined;
    this.names.set(++this.lastId, name);
    return { id: this.lastId, name };
  }

  rename({ id }: CategoryRecord, name: string): void {
    if (this.names.has(id)) this.names.set(id, name);
  }

  remove({ id }: CategoryRecord): void {
    this.names.delete(id);
  }

  /** Forgets the categories that the service no longer has, and names them. */
  forgetMissing(existing: readonly CategoryRecord[]): readonly CategoryRecord[] {
    const isLeft = ({ id }: CategoryRecord) => existing.some((each) => each.id === id);
    const gone = this.existing.filter((category) => !isLeft(category));
    this.existing = this.existing.filter(isLeft);
    for (const category of gone) this.remove(category);
    return gone;
  }

  /** The changes to send. Renamed categories have their new names. */
  get changes(): { added: string[]; renamed: CategoryRecord[]; removed: CategoryRecord[] } {
    const before = new Map(this.existing.map(({ id, name }) => [id, name]));
    const now = this.categories;
    return {
      added: now.filter(({ id }) => !before.has(id)).map(({ name }) => name),
      renamed: now.filter(({ id, name }) => before.has(id) && before.get(id) !== name),
      removed: this.existing.filter(({ id }) => !this.names.has(id)),
    };
  }

  /** What is still to be saved, now that the service has these categories. */
  over(existing: readonly CategoryRecord[]): CategoryEdits {
    const { added, renamed, removed } = this.changes;
    const edits = new CategoryEdits(existing);
    for (const category of renamed) edits.rename(category, category.name);
    for (const category of removed) edits.remove(category);
    for (const name of added) edits.add(name);
    return edits;
  }
}
