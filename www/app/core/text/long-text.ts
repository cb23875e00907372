// Anybody can send a text without end, and the browser would need minutes to lay it out.

/** In characters. No name is as long, and no row has room for more. */
const LONGEST = 1000;
/** No language puts so many on one letter. */
const TOO_MANY_MARKS = /(?<=\p{M}{20})\p{M}+/gu;
/** The time for kerning and ligatures grows with the square of a word's length. */
const LONG_WORD = /\S{300}/;
/** Never within a sign that is made of several, nor where letters join. */
const STRETCHES = /[^]{1000}[^]*?[ -~](?![\p{M}\u200d])|[^]+/gu;

const signs = new Intl.Segmenter();

/**
 * What rows, headers, notices, tooltips and banners show of a text from outside. Names are cut where they are read, and
 * what somebody has written only where it shows in short.
 */
export function shortText(text: string): string {
  // A record from outside may hold a number here, which has no length.
  if (!(text.length > LONGEST)) return text;
  const start = withoutPiledMarks(text.slice(0, 2 * LONGEST));
  // Never within a sign that is made of several, unless that has no end either.
  const end = signs.segment(start).containing(LONGEST)?.index || LONGEST;
  return `${start.slice(0, end).replace(/\p{Surrogate}$/u, '')}…`;
}

/** Other parts of the record stay as they are. */
export const withShortName = <Named extends { name?: string }>(record: Named): Named =>
  record.name ? { ...record, name: shortText(record.name) } : record;

export const withoutPiledMarks = (text: string): string => text.replace(TOO_MANY_MARKS, '');

/** Whoever shows such a text switches kerning and ligatures off. It looks the same. */
export const hasLongWord = (text: string): boolean => LONG_WORD.test(text);

/** For each line the browser goes through the whole stretch of text. */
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
