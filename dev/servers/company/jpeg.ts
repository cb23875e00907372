/** The order in which a block's 64 frequencies are written: along the diagonals, low ones first. */
const zigzag = [
  0, 1, 8, 16, 9, 2, 3, 10, 17, 24, 32, 25, 18, 11, 4, 5, 12, 19, 26, 33, 40, 48, 41, 34, 27, 20, 13, 6, 7,
  14, 21, 28, 35, 42, 49, 56, 57, 50, 43, 36, 29, 22, 15, 23, 30, 37, 44, 51, 58, 59, 52, 45, 38, 31, 39, 46,
  53, 60, 61, 54, 47, 55, 62, 63,
];

/** The steps to which each frequency is rounded. */
const steps = zigzag.map((at) => 4 + 2 * ((at >> 3) + (at & 7)));

const wave = Array.from({ length: 64 }, (_, at) => {
  const [frequency, place] = [at >> 3, at & 7];
  return (frequency ? 0.5 : Math.SQRT1_2 / 2) * Math.cos(((2 * place + 1) * frequency * Math.PI) / 16);
});

// Huffman codes of equal length for all symbols. This needs a little more space, but no tables.
const sizes = Array.from({ length: 12 }, (_, size) => size);
const runs = [
  0x00,
  0xf0,
  ...Array.from({ length: 160 }, (_, at) => (Math.floor(at / 10) << 4) | ((at % 10) + 1)),
];
const codeOfRun = new Map(runs.map((symbol, code) => [symbol, code]));

/** Encodes a picture, its sides multiples of 8, as a baseline JPEG. `colorAt` gives red, green, blue. */
export function encodeJpeg(
  width: number,
  colorAt: (x: number, y: number) => readonly number[],
  height = width,
): Buffer {
  const bits = new BitWriter();
  const last = [0, 0, 0];
  for (let top = 0; top < height; top += 8) {
    for (let left = 0; left < width; left += 8) {
      const colors = Array.from({ length: 64 }, (_, at) => colorAt(left + (at & 7), top + (at >> 3)));
      for (const [channel, weights] of channels.entries()) {
        const block = colors.map(
          ([r = 0, g = 0, b = 0]) =>
            weights[0]! * r + weights[1]! * g + weights[2]! * b - (channel ? 0 : 128),
        );
        last[channel] = writeBlock(bits, frequencies(block), last[channel]!);
      }
    }
  }
  const component = (id: number) => [id, 0x11, 0];
  return Buffer.concat([
    Buffer.from([0xff, 0xd8]),
    segment(0xdb, [0, ...steps]),
    segment(0xc0, [
      8,
      height >> 8,
      height & 255,
      width >> 8,
      width & 255,
      3,
      ...[1, 2, 3].flatMap(component),
    ]),
    segment(0xc4, [0x00, ...lengths(4, sizes.length), ...sizes]),
    segment(0xc4, [0x10, ...lengths(8, runs.length), ...runs]),
    segment(0xda, [3, 1, 0, 2, 0, 3, 0, 0, 63, 0]),
    bits.end(),
    Buffer.from([0xff, 0xd9]),
  ]);
}

/** Brightness, and how far a colour leans to blue and to red. */
const channels = [
  [0.299, 0.587, 0.114],
  [-0.1687, -0.3313, 0.5],
  [0.5, -0.4187, -0.0813],
];

function segment(marker: number, content: number[]): Buffer {
  const length = content.length + 2;
  return Buffer.from([0xff, marker, length >> 8, length & 255, ...content]);
}

/** The number of codes for each length from 1 to 16 bits. */
function lengths(bits: number, count: number): number[] {
  return Array.from({ length: 16 }, (_, at) => (at + 1 === bits ? count : 0));
}

function frequencies(block: number[]): number[] {
  const along = (values: number[]) =>
    values.map((_, at) => {
      let sum = 0;
      for (let place = 0; place < 8; place++) sum += values[(at & 56) + place]! * wave[(at & 7) * 8 + place]!;
      return sum;
    });
  const turned = (values: number[]) => values.map((_, at) => values[(at & 7) * 8 + (at >> 3)]!);
  const all = turned(along(turned(along(block))));
  return zigzag.map((at, place) => Math.round(all[at]! / steps[place]!));
}

function writeBlock(bits: BitWriter, [mean = 0, ...others]: number[], last: number): number {
  const size = sizeOf(mean - last);
  bits.write(size, 4);
  bits.write(amount(mean - last, size), size);
  let zeros = 0;
  for (const value of others.slice(0, others.findLastIndex(Boolean) + 1)) {
    if (!value) {
      zeros++;
      continue;
    }
    for (; zeros > 15; zeros -= 16) bits.write(codeOfRun.get(0xf0)!, 8);
    const bitsOfValue = sizeOf(value);
    bits.write(codeOfRun.get((zeros << 4) | bitsOfValue)!, 8);
    bits.write(amount(value, bitsOfValue), bitsOfValue);
    zeros = 0;
  }
  if (!others.at(-1)) bits.write(codeOfRun.get(0x00)!, 8);
  return mean;
}

const sizeOf = (value: number) => 32 - Math.clz32(Math.abs(value));
const amount = (value: number, size: number) => (value < 0 ? value + 2 ** size - 1 : value);

class BitWriter {
  private bytes: number[] = [];
  private open = 0;
  private count = 0;

  write(value: number, length: number): void {
    for (let bit = length - 1; bit >= 0; bit--) {
      this.open = (this.open << 1) | ((value >> bit) & 1);
      if (++this.count < 8) continue;
      this.bytes.push(this.open);
      // The byte 255 must be followed by a zero, as it would otherwise begin a marker.
      if (this.open === 255) this.bytes.push(0);
      this.open = this.count = 0;
    }
  }

  end(): Buffer {
    while (this.count) this.write(1, 1);
    return Buffer.from(this.bytes);
  }
}
