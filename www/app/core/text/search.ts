import { comparable } from './comparable.ts';
import { removeFormattingFromPhoneNumbers } from './phone-text.ts';

/** As `comparable`, for a text that may be a number: that is found in any notation. */
export const comparableNumber = (text: string): string => removeFormattingFromPhoneNumbers(comparable(text));

/** Whether every word of the query occurs in the text, in any order and not only at the beginning of words. */
export function searchFilter(
  text: string,
  query: string | number,
  { cleanPhoneNumbers = false }: { cleanPhoneNumbers?: boolean } = {},
): boolean {
  if (!text || !query) return false;
  const clean = cleanPhoneNumbers ? comparableNumber : comparable;
  const words = clean(
    String(query)
      .trim()
      .replace(/[ \u00a0]+/g, ' '),
  )
    .split(' ')
    .filter(Boolean);
  const searched = clean(text);
  return words.length > 0 && words.every((word) => searched.includes(word));
}

export interface Range {
  start: number;
  end: number;
}

/** Sorts the ranges by their start and joins those that overlap. Ranges that only touch stay apart. */
export function condenseMatches(ranges: readonly Range[]): Range[] {
  const condensed: Range[] = [];
  for (const { start, end } of ranges.toSorted((a, b) => a.start - b.start)) {
    const last = condensed.at(-1);
    if (last && start < last.end) last.end = Math.max(last.end, end);
    else condensed.push({ start, end });
  }
  return condensed;
}

/** Fills the element with the text, cut at the boundaries: the pieces are plain and highlighted in turn. */
export function highlightText(element: HTMLElement, text: string, boundaries: readonly number[]): void {
  element.replaceChildren(
    ...boundaries.slice(1).map((end, position) => {
      const stretch = document.createElement('span');
      stretch.textContent = text.slice(boundaries[position], end);
      if (position % 2) stretch.className = 'highlight';
      return stretch;
    }),
  );
}
