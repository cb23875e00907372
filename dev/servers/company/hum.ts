import { pick, randomRow } from './random.ts';

/** Half a frame of sound, in seconds: 576 samples at 32,000 a second. */
const granule = 576 / 32_000;

/** Frequencies of the encoding's lines that sound well after each other. */
const notes = [14, 16, 19, 21, 25, 28, 32];

/**
 * Hums a tune and gives it as MP3, since clients play nothing else. Each granule holds a single frequency
 * of the encoding at its smallest value, which needs none of the format's larger tables.
 */
export function hum(seed: number, seconds: number): Buffer {
  const next = randomRow(seed);
  const frames: Buffer[] = [];
  let line = 0;
  for (let at = 0; at < seconds / granule; at += 2) {
    // A note lasts a quarter of a second; some are a breath.
    if (at % 14 === 0) line = next() < 0.2 ? 0 : pick(next, notes);
    const main = line
      ? `${'1'.repeat(Math.floor(line / 2))}${line % 2 ? '001' : '01'}${at % 4 ? '1' : '0'}`
      : '';
    const side = [
      bits(main.length, 12),
      bits(line ? Math.floor(line / 2) + 1 : 0, 9), // pairs of lines that are written
      bits(200, 8), // loudness
      '00000',
      bits(1, 5).repeat(3), // the first Huffman table everywhere
      bits(7, 4),
      bits(7, 3),
      '000',
    ].join('');
    // MPEG 1 layer III, 32 kbit/s, 32 kHz, one channel: 144 bytes a frame.
    frames.push(Buffer.from([0xff, 0xfb, 0x18, 0xc0]), pack('0'.repeat(18) + side + side + main + main, 140));
  }
  return Buffer.concat(frames);
}

const bits = (value: number, length: number) => value.toString(2).padStart(length, '0');

function pack(text: string, length: number): Buffer {
  const bytes = Buffer.alloc(length);
  for (let at = 0; at < text.length; at++) if (text[at] === '1') bytes[at >> 3]! |= 128 >> (at & 7);
  return bytes;
}
