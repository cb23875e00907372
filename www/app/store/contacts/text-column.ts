/**
 * The same field of all people in one text: a word is searched in all of them at once, which is far faster than
 * in each.
 */
export class TextColumn {
  private readonly text: string;
  /** Where each person's part ends, including the blank behind it. */
  private readonly ends: Uint32Array;

  constructor(values: readonly string[]) {
    this.text = values.join(' ');
    let end = 0;
    this.ends = Uint32Array.from(values, (value) => (end += value.length + 1));
  }

  /** The field of the person at this position. */
  at(position: number): string {
    return this.text.slice(this.ends[position - 1] ?? 0, this.ends[position]);
  }

  /** Calls `visit` once with the position of each person who has the word. The word must not contain a blank. */
  each(word: string, visit: (position: number) => void): void {
    let position = 0;
    for (let at = this.text.indexOf(word); at >= 0; at = this.text.indexOf(word, this.ends[position])) {
      while (this.ends[position]! <= at) position++;
      visit(position);
    }
  }
}
