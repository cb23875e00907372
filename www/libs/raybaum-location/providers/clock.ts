import { timeOf } from '../model/outside.ts';

/** How far the provider's clock is ahead of this computer's, in ms. */
let lead = 0;

/** Takes the time of the provider's latest answer. Not every provider lets pages read it. */
export function compareClocks(answeredAt: string | null): void {
  lead = (timeOf(answeredAt) || Date.now()) - Date.now();
}

/** How long a reference counts whose end the provider doesn't tell, in ms. It is then asked for again. */
const assumedLife = 3_600_000;

/** When a reference ends, by this computer's clock. If the provider's time is invalid, 0, so that it lies in the past. */
export function endOf(value: string | undefined): number {
  if (!value) return Date.now() + assumedLife;
  const time = timeOf(value);
  return time && time - lead;
}
