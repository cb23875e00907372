// Which letters count as the same when people search for each other.

/** Letters that differ from a plain one by more than an accent, and the apostrophes that phones and editors write. */
const plain: Partial<Record<string, string>> = { ł: 'l', ø: 'o', đ: 'd', ı: 'i', '‘': "'", '’': "'", ʼ: "'" };

/**
 * The text without capitals and accents, as searches compare it: "Muller" finds "Müller", and "O’Neil" finds "O'Neil".
 * Its length stays the same, so that matches can be marked; JavaScript makes two characters of the Turkish "İ". Signs
 * that belong to the letter itself, as in Korean, stay.
 */
export function comparable(text: string): string {
  const lower = text.toLowerCase();
  // Most texts are plain ASCII, and a search compares thousands of them for each key.
  if (!/[\u0080-\uffff]/.test(lower)) return lower;
  return lower.replace(
    /i\u0307|[\u00c0-\u06ff\u1e00-\u1fff‘’]/g,
    (letter) => plain[letter] ?? letter.normalize('NFD')[0]!,
  );
}

const UNSPACED = /^[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}ー]+$/u;

/**
 * A Chinese, Japanese or Korean name in one word, as people type it, and also the other way round: directories differ
 * in which name they have first. Empty for all other names.
 */
export function inOneWord(...names: readonly string[]): string {
  return UNSPACED.test(names.join('')) ? `${names.join('')} ${names.toReversed().join('')}` : '';
}
