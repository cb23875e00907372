import { expect, test } from 'vitest';
import { wavOf } from '../../services/recorder/wav.ts';
import { levelsOf } from './waveform.ts';

const ascii = (text: string) => [...text].map((sign) => sign.charCodeAt(0));
const bytesOf = (...parts: (ArrayLike<number> | ArrayBuffer)[]) =>
  new Blob(parts.map((part) => (part instanceof ArrayBuffer ? part : Uint8Array.from(part)))).arrayBuffer();

/** An MP3 frame of silence: 8 kbit/s at 24 kHz. */
const frame = [0xff, 0xf3, 0x14, 0xc0, ...Array<number>(20).fill(0)];
const frames = (count: number) => Array.from({ length: count }, () => frame).flat();
const tag = [...ascii('ID3'), 3, 0, 0, 0, 0, 1, 2, ...Array<number>(130).fill(0)];
/** A frame of silence as AAC, of which 13 bytes become 8192. */
const dense = [0xff, 0xf1, 0x4c, 0x80, 0x01, 0xbf, 0xfc, 0x21, 0x10, 0x04, 0x60, 0x8c, 0x1c];
const note = (samples: number[]) => wavOf([Int16Array.from(samples)], 8000).arrayBuffer();

test('a voice note is read without a decoder, which would find other sounds in it', async () => {
  expect(await levelsOf(await note([100, -300, 200]))).toEqual([100, 300, 200]);
  const smuggled = Int16Array.from(
    { length: 6500 },
    (_, at) => dense[(2 * at) % 13]! | (dense[(2 * at + 1) % 13]! << 8),
  );
  const levels = await levelsOf(await wavOf([smuggled], 8000).arrayBuffer());
  expect(Math.max(...levels!)).toBeGreaterThan(1000);
});

test.each<[what: string, clip: () => Promise<ArrayBuffer>, hasLevels: boolean]>([
  ['a voicemail', () => bytesOf(frames(100)), true],
  ['a voicemail with a tag', () => bytesOf(tag, frames(100)), true],
  ['an hour of music', () => bytesOf(frames(44_000)), false],
  ['a dense clip', () => bytesOf(...Array<number[]>(1000).fill(dense)), false],
  ['a dense clip behind a tag', () => bytesOf(tag, ...Array<number[]>(1000).fill(dense)), false],
  ['a file cut short', async () => (await note([1, 2])).slice(0, 30), false],
  ['nothing', () => bytesOf(), false],
])('only clips that can’t be far larger when decoded get a waveform: %s', async (_what, clip, hasLevels) => {
  expect(Boolean(await levelsOf(await clip()))).toBe(hasLevels);
});
