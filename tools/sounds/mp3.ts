/** The length of a frame: two granules of 576 samples, at 32,000 samples a second. */
export const FRAME_SECONDS = (2 * 576) / 32_000;

/** The distance between the encoding's spectral lines. */
export const LINE_HZ = 16_000 / 576;

/**
 * Makes an MP3 file with one spectral line for each frame; 0 is silence. Each granule has only that line at its
 * smallest value, which needs none of the format's larger tables.
 */
export function encodeMp3(lines: readonly number[]): Buffer {
  const frames: Buffer[] = [];
  for (const [at, line] of lines.entries()) {
    const main = line
      ? `${'1'.repeat(Math.floor(line / 2))}${line % 2 ? '001' : '01'}${at % 2 ? '1' : '0'}`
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
