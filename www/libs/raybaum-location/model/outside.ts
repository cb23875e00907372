// Readers for what comes from the helper, the providers and the store: any of it may be missing or of another kind.

export function recordOf(value: unknown): Record<string, unknown> {
  return value && typeof value === 'object' ? (value as Record<string, unknown>) : {};
}

export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

/** House numbers and postal codes also come as numbers. */
export function textOf(value: unknown): string | undefined {
  if (typeof value === 'number') return String(value);
  return typeof value === 'string' ? value : undefined;
}

/** The members of a record that are texts. */
export function textsOf(value: unknown): Record<string, string | undefined> {
  return Object.fromEntries(Object.entries(recordOf(value)).map(([name, member]) => [name, textOf(member)]));
}

/** In ms. What is no date lies in the past. */
export function timeOf(value: unknown): number {
  return Date.parse(textOf(value) ?? '') || 0;
}

export function messageOf(failure: unknown): string {
  return failure instanceof Error ? failure.message : String(failure);
}
