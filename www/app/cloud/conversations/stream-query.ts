import type { Range } from '../../core/utils/search.ts';

/** Finds a stream when any word is in its name, and marks there what it has found. */
export class FerrunStreamQuery {
  readonly query: string;

  constructor(text: string) {
    this.query = text.trim().toLowerCase();
  }

  matches(stream: { readonly name: string; highlightSection?: readonly Range[] }): boolean {
    const name = stream.name.toLowerCase();
    if (!name) return false;
    const ranges: Range[] = [];
    for (const word of this.query.split(' ')) {
      const at = name.indexOf(word);
      const isNew = at >= 0 && !ranges.some(({ start, end }) => start < at && at < end);
      if (isNew) ranges.push({ start: at, end: at + word.length });
    }
    stream.highlightSection = ranges.sort((a, b) => a.start - b.start);
    return ranges.length > 0;
  }
}
