import { encodeMp3, FRAME_SECONDS } from '../../../tools/sounds/mp3.ts';
import { pick, randomRow } from './random.ts';

/** Frequencies of the encoding's lines that sound well after each other. */
const notes = [14, 16, 19, 21, 25, 28, 32];

/** Hums a tune and gives it as MP3, since clients play nothing else. */
export function hum(seed: number, seconds: number): Buffer {
  const next = randomRow(seed);
  let line = 0;
  const lines = Array.from({ length: Math.ceil(seconds / FRAME_SECONDS) }, (_, frame) => {
    // A note lasts a quarter of a second; some are a breath.
    if (frame % 7 === 0) line = next() < 0.2 ? 0 : pick(next, notes);
    return line;
  });
  return encodeMp3(lines);
}
