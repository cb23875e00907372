let last = 0;

/** The time as records carry it. No two records have the same, so that they have an order. */
export function now(): string {
  last = Math.max(Date.now(), last + 1);
  return new Date(last).toISOString();
}

/** "Nothing read yet". */
export const never = '0001-01-01T00:00:00Z';
