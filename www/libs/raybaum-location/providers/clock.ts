import { timeOf } from '../model/outside.ts';

/** How far the provider's clock is ahead of this computer's, in ms. Undefined if pages may not read its time. */
let lead: number | undefined;

/** Takes the time of the provider's latest answer. */
export function compareClocks(answeredAt: string | null): void {
  const time = timeOf(answeredAt);
  lead = time ? time - Date.now() : undefined;
}

/** How long a reference counts whose end can't be told, in ms. */
const assumedLife = 3_600_000;

/**
 * When a reference ends, by this computer's clock. If the provider's time is invalid, 0, so that it lies in the past.
 * A fresh one can't have run out: if it seems so, this clock is wrong.
 */
export function endOf(value: string | undefined, isFresh: boolean): number {
  const assumed = Date.now() + assumedLife;
  if (!value) return assumed;
  const time = timeOf(value);
  if (!time || lead !== undefined) return time && time - lead!;
  return isFresh && time <= Date.now() ? assumed : time;
}
