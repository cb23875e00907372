// Which letters count as the same when people search for each other.

/** Letters that differ from a plain one by more than an accent, and the apostrophes that phones and editors write. */
const plain: Partial<Record<string, string>> = { ł: 'l', ø: 'o', đ: 'd', ı: 'i', '‘': "'", '’': "'", ʼ: "'" };

/**
 * The text as searches compare it, which is as long as the text: "Muller" finds "Müller", and "O’Neil" finds "O'Neil".
 * Where a sign belongs to the letter itself, as in Korean, it stays. Of the Turkish "İ", JavaScript makes two characters.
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
