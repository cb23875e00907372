let last = 0;

/** The present time for a record. Each call gives a later one, so that records have an order. */
export function now(): string {
  last = Math.max(Date.now(), last + 1);
  return new Date(last).toISOString();
}

/** The date that means "nothing read yet". */
export const never = '0001-01-01T00:00:00Z';
