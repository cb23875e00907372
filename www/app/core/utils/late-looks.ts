import { holdoff } from './holdoff.ts';

/** In ms. Some servers need a moment, others write down what has happened once in a while. */
const PAUSES = [3_000, 30_000];

/** Gives a function to call when something has happened that a server may list only later: it looks again by then. */
export function lateLooks(look: () => unknown): () => void {
  const looks = PAUSES.map((pause) => [pause, new holdoff(look)] as const);
  return () => looks.forEach(([pause, timer]) => timer.delay(pause));
}
