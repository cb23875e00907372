import { samplesOf } from './samples.ts';

/** How many levels are kept of a clip: more than any card has bars. */
const levelCount = 480;
/** A level is the mean of at most this many samples, evenly spread: a long clip takes no longer than a short one. */
const samplesPerLevel = 512;
const barStep = 6;
const barWidth = 2;

/** The mean loudness of each of `count` equal blocks. */
export function filterData(samples: ArrayLike<number>, count: number): number[] {
  const block = samples.length / count;
  if (!(count >= 1 && block >= 1)) return [];
  const stride = Math.ceil(block / samplesPerLevel);
  return Array.from({ length: count }, (_, bar) => {
    let sum = 0;
    let taken = 0;
    for (let at = Math.floor(bar * block); at < Math.floor((bar + 1) * block); at += stride, taken++)
      sum += Math.abs(samples[at]!);
    return sum / taken;
  });
}

/** Scales the values so that the largest is 1. Silence stays 0. */
function normalizeData(values: number[]): number[] {
  const largest = Math.max(0, ...values);
  return largest ? values.map((value) => value / largest) : values;
}

/** One bar, between 0 and 1, for every six pixels. */
export const barsOf = (levels: number[], width: number): number[] =>
  normalizeData(filterData(levels, Math.min(levels.length, Math.floor(width / barStep))));

/** The levels from which a clip's waveform is drawn at any width. Undefined when it can't have one. */
export async function levelsOf(clip: ArrayBuffer): Promise<number[] | undefined> {
  const samples = await samplesOf(clip);
  return samples && filterData(samples, Math.min(levelCount, samples.length));
}

/** Fills a canvas, as large as it is laid out and as sharp as the screen, with bars in its text colour. */
export function drawWaveform(canvas: HTMLCanvasElement, levels: number[]): void {
  const { clientWidth: width, clientHeight: height } = canvas;
  canvas.width = Math.round(width * devicePixelRatio);
  canvas.height = Math.round(height * devicePixelRatio);
  const context = canvas.getContext('2d')!;
  context.scale(devicePixelRatio, devicePixelRatio);
  Object.assign(context, {
    lineWidth: barWidth,
    lineCap: 'round',
    strokeStyle: getComputedStyle(canvas).color,
  });

  const bars = barsOf(levels, width);
  context.beginPath();
  for (const [at, value] of bars.entries()) {
    const x = Math.round((width / bars.length) * at) + barWidth / 2;
    // The round ends add to the length, and make a dot of silence.
    const half = Math.max((value * (height - barWidth)) / 2, 0.01);
    context.moveTo(x, height / 2 - half);
    context.lineTo(x, height / 2 + half);
  }
  context.stroke();
}

/** "mm:ss"; an hour is sixty minutes. What isn't known yet reads "00:00". */
export function getFormattedTime(seconds: number): string {
  const whole = Number.isFinite(seconds) ? Math.floor(seconds) : 0;
  return [Math.floor(whole / 60), whole % 60].map((part) => String(part).padStart(2, '0')).join(':');
}

/** How much of a clip has been played, from 0 to 100. */
export const percentOf = ({ currentTime, duration }: HTMLMediaElement): number =>
  (currentTime / duration) * 100 || 0;
