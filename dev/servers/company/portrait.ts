/*
 * Turns a number into the JPEG of a face. The number seeds a row of random values that choose
 * colours, hairstyle, parting and glasses, and from these a list of shapes is built, back to
 * front. Each pixel then takes the average colour of the frontmost shapes at four points. Finished
 * pictures are kept by number, so a repeated request returns the same Buffer object, which callers
 * must not modify.
 */
import { encodeJpeg } from './jpeg.ts';
import { pick, randomRow } from './random.ts';

type Color = readonly [number, number, number];
type Shape = { color: Color; covers(x: number, y: number): boolean };

const grounds: Color[] = [
  [243, 210, 128],
  [255, 169, 169],
  [151, 230, 127],
  [175, 214, 246],
  [192, 184, 253],
  [164, 240, 255],
];
const skins: Color[] = [
  [255, 219, 188],
  [240, 194, 155],
  [214, 160, 116],
  [165, 112, 75],
  [112, 74, 50],
];
const hairs: Color[] = [
  [44, 34, 30],
  [92, 60, 38],
  [150, 96, 50],
  [221, 178, 105],
  [176, 176, 178],
  [162, 70, 40],
];
const shirts: Color[] = [
  [0, 115, 208],
  [41, 134, 50],
  [91, 102, 112],
  [205, 43, 38],
  [246, 246, 247],
  [88, 70, 160],
];

/**
 * The border itself is outside, as the comparison is strict. A centre of 50 and a radius of 21
 * cover x from just above 29 to just below 71.
 */
const ellipse = (color: Color, cx: number, cy: number, rx: number, ry: number): Shape => ({
  color,
  covers: (x, y) => ((x - cx) / rx) ** 2 + ((y - cy) / ry) ** 2 < 1,
});
const within = (shape: Shape, also: (x: number, y: number) => boolean): Shape => ({
  color: shape.color,
  covers: (x, y) => shape.covers(x, y) && also(x, y),
});

const painted = new Map<number, Buffer>();

/** A friendly face, made from a number; the same number gives the same face. */
export function portrait(seed: number): Buffer {
  const known = painted.get(seed);
  if (known) return known;
  // Checked before adding, so the map reaches 1001 pictures before it is emptied. A cleared face
  // is simply painted again from its number.
  if (painted.size > 1000) painted.clear();
  const made = paint(seed, 96);
  painted.set(seed, made);
  return made;
}

function paint(seed: number, side: number): Buffer {
  // The order of the draws is part of the result: another draw in between would change the faces
  // of existing numbers.
  const next = randomRow(seed);
  const [ground, skin, hair, shirt] = [grounds, skins, hairs, shirts].map((colors) => pick(next, colors));
  const style = pick(next, ['short', 'long', 'bun', 'curls', 'none'] as const);
  const parting = 36 + next() * 28;
  const dark: Color = [50, 38, 34];
  const shade = skin!.map((part) => part * 0.88) as unknown as Color;

  // In a field of 100 by 100, from the back to the front.
  const shapes: Shape[] = [
    { color: ground!, covers: () => true },
    ...(style === 'long' ? [ellipse(hair!, 50, 52, 29, 34)] : []),
    ...(style === 'bun' ? [ellipse(hair!, 50, 14, 11, 10)] : []),
    ellipse(shirt!, 50, 108, 42, 32),
    ellipse(shade, 50, 73, 9, 12),
    ...(style === 'curls'
      ? [28, 36, 50, 64, 72].map((x, at) => ellipse(hair!, x, [36, 24, 19, 24, 36][at]!, 13, 13))
      : []),
    ...(style === 'none' ? [] : [within(ellipse(hair!, 50, 42, 23, 24), (_, y) => y < 46)]),
    ellipse(skin!, 50, 46, 21, 25),
    ...(style === 'none'
      ? []
      : [within(ellipse(hair!, 50, 42, 23, 24), (x, y) => y < 27 + Math.abs(x - parting) * 0.34)]),
    ellipse(dark, 42, 46, 2.1, 2.6),
    ellipse(dark, 58, 46, 2.1, 2.6),
    within(ellipse([178, 74, 66], 50, 55, 7.5, 6.5), (_, y) => y > 57),
    ...(next() < 0.3
      ? [42, 58].map((x) =>
          within(ellipse(dark, x, 46, 7, 6.5), (px, py) => !ellipse(dark, x, 46, 5.8, 5.3).covers(px, py)),
        )
      : []),
  ];
  // The last match is the frontmost shape. The ground covers every point, so there is always one.
  const colorAt = (x: number, y: number) => shapes.findLast((shape) => shape.covers(x, y))!.color;

  // Four samples for each pixel make the edges smooth.
  const scale = 100 / side;
  return encodeJpeg(side, (x, y) => {
    // At side 96 the scale is about 1.04, so pixel 0 is sampled at about 0.26 and 0.78 in each
    // direction.
    const looks = [0.25, 0.75].flatMap((dx) =>
      [0.25, 0.75].map((dy) => colorAt((x + dx) * scale, (y + dy) * scale)),
    );
    return [0, 1, 2].map((part) => looks.reduce((sum, look) => sum + look[part]!, 0) / 4);
  });
}
