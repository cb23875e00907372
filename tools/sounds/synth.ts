import { encodeMp3, FRAME_SECONDS, LINE_HZ } from './mp3.ts';

/** The bytes of a sound file. */
export type Sound = Buffer;

/** The pitches that sound together, in Hz, and then the times of sound and silence in turn, in ms. */
export type Cadence = readonly [pitches: readonly number[], ...times: number[]];

/** The sample rate of telephones, which is enough for all pitches here. */
const RATE = 8000;
/** The fade at both ends of a tone, without which it clicks. */
const FADE_MS = 5;

const samplesIn = (ms: number) => Math.round((ms * RATE) / 1000);
const wave = (hz: number, sample: number) => Math.sin((2 * Math.PI * hz * sample) / RATE);

/** One period of a tone. If it has no pause it also has no fades, so that it can be looped without a gap. */
export function cadence([pitches, ...times]: Cadence): Sound {
  const fade = samplesIn(FADE_MS);
  const pieces = times.map((ms, turn) => {
    const length = samplesIn(ms);
    return Array.from({ length }, (_, at) => {
      if (turn % 2) return 0;
      const level = times.length === 1 ? 1 : Math.min(1, at / fade, (length - at) / fade);
      return (0.25 * level * pitches.reduce((sum, hz) => sum + wave(hz, at), 0)) / pitches.length;
    });
  });
  return wav(pieces.flat());
}

/** Notes that follow each other and fade away. A pitch of 0 is a rest. */
export function chime(pitches: readonly number[], stepMs: number, totalMs: number): Sound {
  const samples = Array.from({ length: samplesIn(totalMs) }, () => 0);
  for (const [step, hz] of pitches.entries()) {
    const start = samplesIn(step * stepMs);
    for (let at = 0; start + at < samples.length; at++) {
      const level = Math.min(1, at / samplesIn(FADE_MS)) * Math.exp(-at / samplesIn(220));
      samples[start + at]! += 0.3 * level * (wave(hz, at) + 0.2 * wave(2 * hz, at));
    }
  }
  return wav(samples);
}

/** Notes with pitches and lengths as an MP3 file, for players that expect this format. */
export function mp3(notes: readonly (readonly [hz: number, ms: number])[]): Sound {
  const lines = [...notes, [0, 150] as const].flatMap(([hz, ms]) =>
    Array.from({ length: Math.round(ms / 1000 / FRAME_SECONDS) }, () => Math.floor(hz / LINE_HZ)),
  );
  return encodeMp3(lines);
}

/** A WAV file with one channel of 16 bits. */
function wav(samples: readonly number[]): Buffer {
  const file = Buffer.alloc(44 + samples.length * 2);
  file.write('RIFF', 0);
  file.writeUInt32LE(file.length - 8, 4);
  file.write('WAVEfmt ', 8);
  file.writeUInt32LE(16, 16); // the length of the format's description
  file.writeUInt16LE(1, 20); // plain samples
  file.writeUInt16LE(1, 22); // channels
  file.writeUInt32LE(RATE, 24);
  file.writeUInt32LE(RATE * 2, 28); // bytes a second
  file.writeUInt16LE(2, 32); // bytes a sample
  file.writeUInt16LE(16, 34);
  file.write('data', 36);
  file.writeUInt32LE(samples.length * 2, 40);
  for (const [at, sample] of samples.entries()) file.writeInt16LE(Math.round(sample * 32_767), 44 + at * 2);
  return file;
}
