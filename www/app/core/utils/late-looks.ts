import { holdoff } from './holdoff.ts';

/** In ms. Some servers take a moment to list an event, others update their lists only now and then. */
const PAUSES = [3_000, 30_000];

/**
 * Returns a function to call after an event that the server may list with a delay. `look` then runs after each pause.
 */
export function lateLooks(look: () => unknown): () => void {
  const looks = PAUSES.map((pause) => [pause, new holdoff(look)] as const);
  return () => looks.forEach(([pause, timer]) => timer.delay(pause));
}
