/** Telephone sound: 8,000 samples a second, in frames of 20 ms. */
const RATE = 8000;
export const FRAME = 160;
export const FRAME_MS = 20;

export type Frame = Int16Array;

const BIAS = 0x84;
const LOUDEST = 32_635;

/** Decodes G.711 µ-law. */
export function decode(bytes: Uint8Array): Frame {
  return Int16Array.from(bytes, (byte) => {
    const code = ~byte;
    const size = ((((code & 15) << 3) + BIAS) << ((code >> 4) & 7)) - BIAS;
    return code & 0x80 ? -size : size;
  });
}

export function encode(frame: Frame): Buffer {
  const bytes = Buffer.allocUnsafe(frame.length);
  frame.forEach((sample, at) => {
    const size = Math.min(Math.abs(sample), LOUDEST) + BIAS;
    // The bias makes size at least 132, which has 8 bits, and at most 32,767, which has 15, so the
    // exponent runs from 0 to 7. A sample of 1000 gives size 1132, exponent 3 and step 1, thus
    // byte 0xce, which decodes to 988.
    const exponent = 24 - Math.clz32(size);
    bytes[at] = ~((sample < 0 ? 0x80 : 0) | (exponent << 4) | ((size >> (exponent + 3)) & 15));
  });
  return bytes;
}

export function sum(frames: readonly (Frame | undefined)[]): Frame {
  const total = new Int16Array(FRAME);
  for (const frame of frames) {
    // Limits after each addition, as a 16-bit total would otherwise wrap round to the opposite
    // sign. A missing frame counts as silence.
    frame?.forEach((sample, at) => (total[at] = Math.max(-LOUDEST, Math.min(LOUDEST, total[at]! + sample))));
  }
  return total;
}

/** A chord of these pitches, in Hz. It swells and fades, as it would click otherwise. */
export function note(pitches: readonly number[], frames: number, loudness: number): Frame[] {
  const length = frames * FRAME;
  const samples = Int16Array.from({ length }, (_, at) => {
    const swell = Math.min(1, at / 200, (length - at) / 600);
    // The waves add up without a limit, so the number of pitches times the loudness must not
    // exceed 1.
    const wave = pitches.reduce((total, pitch) => total + Math.sin((2 * Math.PI * pitch * at) / RATE), 0);
    return wave * swell * loudness * LOUDEST;
  });
  return Array.from({ length: frames }, (_, index) => samples.subarray(index * FRAME, (index + 1) * FRAME));
}
