/** The same field of everybody in one text: a word is found in all of them at once, far faster than in each. */
export class TextColumn {
  private readonly text: string;
  /** Where each one's part ends, the blank behind it included. */
  private readonly ends: Uint32Array;

  constructor(values: readonly string[]) {
    this.text = values.join(' ');
    let end = 0;
    this.ends = Uint32Array.from(values, (value) => (end += value.length + 1));
  }

  /** One's own part. */
  at(position: number): string {
    return this.text.slice(this.ends[position - 1] ?? 0, this.ends[position]);
  }

  /** Visits everybody who has the word, once each, by the position. The word holds no blank. */
  each(word: string, visit: (position: number) => void): void {
    let position = 0;
    for (let at = this.text.indexOf(word); at >= 0; at = this.text.indexOf(word, this.ends[position])) {
      while (this.ends[position]! <= at) position++;
      visit(position);
    }
  }
}
