// Finds where a web address ends that stands in a sentence.

/**
 * Characters that often follow an address but are never part of one here: quotation marks, ellipses, Chinese
 * punctuation and invisible marks.
 */
const others = String.raw`“”„‟«»‹›…，。、；：！？\u200b\u200e\u200f\u202a-\u202e\u2060-\u2069\ufeff`;
/** The parts of a text that may each hold an address. */
export const stretches = new RegExp(String.raw`[^\s${others}]+`, 'g');

/** The end of the address at the beginning of the word. A closing bracket belongs to it only if it was opened in it. */
export function addressEnd(word: string): number {
  const [address = ''] = word.match(stretches) ?? [];
  let unopened = address.split(')').length - address.split('(').length;
  let end = address.length;
  while (/[.,;:!?'"\]>)]/.test(address.charAt(end - 1))) {
    if (address[end - 1] === ')' && unopened-- <= 0) break;
    end--;
  }
  return end;
}
