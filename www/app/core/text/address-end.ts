// How far an address goes that somebody has written in a sentence.

/**
 * Signs that people write right behind an address, and that none has in this form: quotation marks, ellipses, Chinese
 * stops and marks that nobody sees.
 */
const others = String.raw`“”„‟«»‹›…，。、；：！？\u200b\u200e\u200f\u202a-\u202e\u2060-\u2069\ufeff`;
/** The stretches of a text of which each may hold an address. */
export const stretches = new RegExp(String.raw`[^\s${others}]+`, 'g');

/** Where the address ends that begins a word. A bracket belongs to it only if it was opened there. */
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
