// Guards against texts from outside that are so long that the browser would need minutes for their layout.

/** The longest text that is shown in short places, in characters. No name is as long, and no row has room for more. */
const LONGEST = 1000;
/** Combining marks after the twentieth on one letter. No language needs so many. */
const TOO_MANY_MARKS = /(?<=\p{M}{20})\p{M}+/gu;
/** A word that is too long for kerning and ligatures: the time for those grows with the square of its length. */
const LONG_WORD = /\S{300}/;
/** Chunks of a long text. They never split a grapheme or joined letters. */
const STRETCHES = /[^]{1000}[^]*?[ -~](?![\p{M}\u200d])|[^]+/gu;

const signs = new Intl.Segmenter();

/**
 * Shortens a text from outside for rows, headers, notices, tooltips and banners. Names are shortened when they
 * are read; what people write, only where it is shown in short.
 */
export function shortText(text: string): string {
  // A record from outside may hold a number here, which has no length.
  if (!(text.length > LONGEST)) return text;
  const start = withoutPiledMarks(text.slice(0, 2 * LONGEST));
  // Doesn't split a grapheme, unless that is too long itself.
  const end = signs.segment(start).containing(LONGEST)?.index || LONGEST;
  return `${start.slice(0, end).replace(/\p{Surrogate}$/u, '')}…`;
}

/** Shortens a record's name, which servers write as a number if it looks like one, and leaves its other fields. */
export const withShortName = <Named extends { name?: string }>(record: Named): Named =>
  record.name ? { ...record, name: shortText(String(record.name)) } : record;

export const withoutPiledMarks = (text: string): string => text.replace(TOO_MANY_MARKS, '');

/** Whether the text has a very long word. Switch kerning and ligatures off when showing it: it looks the same. */
export const hasLongWord = (text: string): boolean => LONG_WORD.test(text);

/** Splits long texts into several nodes: for each line, the browser goes through a whole node. */
export function easeLayout(content: DocumentFragment): void {
  if (content.textContent.length <= LONGEST) return;
  for (const node of textsIn(content)) node.replaceWith(...withoutPiledMarks(node.data).match(STRETCHES)!);
}

export function textsIn(root: DocumentFragment): Text[] {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  while (walker.nextNode()) texts.push(walker.currentNode as Text);
  return texts.filter(({ data }) => data);
}
