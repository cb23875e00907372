import { timeOf } from '../model/outside.ts';

/** How far the provider's clock is ahead of this computer's, in ms. */
let lead = 0;

/** Takes the time of the provider's latest answer. Not every provider lets pages read it. */
export function compareClocks(answeredAt: string | null): void {
  lead = (timeOf(answeredAt) || Date.now()) - Date.now();
}

/** A time that the provider has given, by this computer's clock. If it is invalid, 0, so that it lies in the past. */
export function ownTimeOf(value: unknown): number {
  const time = timeOf(value);
  return time && time - lead;
}
