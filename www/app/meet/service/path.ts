/** A path in which each value is one segment, whatever it holds. */
export function path(parts: TemplateStringsArray, ...values: (string | number)[]): string {
  return String.raw({ raw: parts }, ...values.map(segment));
}

function segment(value: string | number): string {
  const text = String(value);
  // Escaping doesn't change these, and they would lead to another path.
  if (['', '.', '..'].includes(text)) throw new Error(`"${text}" is no id`);
  return encodeURIComponent(text);
}
