import { encodeMp3, FRAME_SECONDS } from '../../../tools/sounds/mp3.ts';
import { pick, randomRow } from './random.ts';

/** The spectral lines of the encoding whose tones fit together. */
const notes = [14, 16, 19, 21, 25, 28, 32];

/** A hummed tune as an MP3 file, the only format that clients play. */
export function hum(seed: number, seconds: number): Buffer {
  const next = randomRow(seed);
  let line = 0;
  const lines = Array.from({ length: Math.ceil(seconds / FRAME_SECONDS) }, (_, frame) => {
    // A note lasts a quarter of a second. Some notes are pauses.
    if (frame % 7 === 0) line = next() < 0.2 ? 0 : pick(next, notes);
    return line;
  });
  return encodeMp3(lines);
}
