import type { EmojiEntry } from './entry.ts';

/** Thumbs down and up, whose keys would not survive being split into words. */
const signs = new Map([
  ['-', '-1'],
  ['-1', '-1'],
  ['+', '+1'],
  ['+1', '+1'],
]);

/** All words that an emoji is found by, each once. Empty ones count, so that both thumbs rank alike. */
function buildSearch(entry: EmojiEntry, older?: EmojiEntry): string {
  const { shortName, shortNames = [], name, keywords = [], emoticons = [] } = entry;
  const inherited = older ? [...(older.keywords ?? []), older.shortName] : [];
  const words = [shortName, ...shortNames, name, ...keywords, ...inherited].flatMap((text) =>
    text.split(/[-|_\s]+/),
  );
  return [...new Set([...words, ...emoticons].map((word) => word.toLowerCase()))].join(',');
}

export class EmojiIndex {
  /** The emoji by their code sequences and by their keys. */
  readonly names = new Map<string, EmojiEntry>();
  #texts = new Map<EmojiEntry, string>();
  /** For each prefix that was asked for, its matches in the table's order. */
  #pools = new Map<string, EmojiEntry[]>();

  constructor(emojis: EmojiEntry[]) {
    this.#pools.set('', emojis);
    for (const entry of emojis) this.names.set(entry.unified, entry).set(entry.shortName, entry);
  }

  /** The emoji whose words match both of the query's first two, the best match of the first one leading. */
  search(query: string, maximum: number): EmojiEntry[] {
    if (signs.has(query)) return [this.names.get(signs.get(query)!)!];
    const [first, second] = query
      .toLowerCase()
      .split(/[\s|,\-_]+/, 2)
      .filter(Boolean);
    if (!first) return [];
    const score = (entry: EmojiEntry) =>
      entry.shortName === first ? 0 : this.#textOf(entry).indexOf(first) + 1;
    const allowed = second && new Set(this.#poolOf(second));
    return this.#poolOf(first)
      .filter((entry) => !allowed || allowed.has(entry))
      .map((entry) => ({ entry, score: score(entry) }))
      .sort((a, b) => a.score - b.score)
      .slice(0, maximum)
      .map(({ entry }) => entry);
  }

  /** Prepares the texts of all emoji, which the first letter of a search would otherwise have to wait for. */
  prepare(): void {
    for (const entry of this.#pools.get('')!) this.#textOf(entry);
  }

  /** The matches for a prefix. One more letter only looks at what the letters before it have found. */
  #poolOf(word: string): EmojiEntry[] {
    let pool = this.#pools.get('')!;
    for (let length = 1; length <= word.length && pool.length; length++) {
      const prefix = word.slice(0, length);
      pool = this.#pools.get(prefix) ?? pool.filter((entry) => this.#textOf(entry).includes(prefix));
      this.#pools.set(prefix, pool);
    }
    return pool;
  }

  #textOf(entry: EmojiEntry): string {
    if (!this.#texts.has(entry))
      this.#texts.set(entry, buildSearch(entry, this.names.get(entry.obsoletes ?? '')));
    return this.#texts.get(entry)!;
  }
}
