import { note, sum, type Frame } from './samples.ts';

/** The number for tests: it answers at once, echoes, and plays each key back. */
export const echoNumber = '1000';

/** How many frames later the echo and a colleague repeat what they have heard. */
const ECHO_DELAY = 15;
const COLLEAGUE_DELAY = 60;

/** The voice of somebody without a softphone: it repeats what it heard a while ago. */
export class Voice {
  private readonly heard: (Frame | undefined)[];
  private readonly own: Frame[];

  private constructor(delay: number, opening: Frame[]) {
    this.heard = Array.from({ length: delay });
    this.own = opening;
  }

  static echo(): Voice {
    return new Voice(ECHO_DELAY, []);
  }

  /** A colleague, who first hums a few notes. The pause before them gives the caller's line time to open. */
  static colleague(): Voice {
    const tune = [262, 330, 392, 330, 440, 392].flatMap((pitch) => note([pitch], 13, 0.2));
    return new Voice(COLLEAGUE_DELAY, [...note([], 25, 0), ...tune]);
  }

  press(key: string): void {
    const place = '123A456B789C*0#D'.indexOf(key);
    if (place < 0) return;
    const pitches = [[697, 770, 852, 941][place >> 2]!, [1209, 1336, 1477, 1633][place & 3]!];
    this.own.push(...note(pitches, 10, 0.15));
  }

  /** Takes one frame in and gives one out. */
  next(heard: Frame): Frame {
    this.heard.push(heard);
    return sum([this.heard.shift(), this.own.shift()]);
  }
}

let music: Frame[] | undefined;

/** Broken chords, round and round. */
export function holdMusic(tick: number): Frame {
  const chords = [
    [262, 330, 392, 330],
    [220, 262, 330, 262],
    [175, 220, 262, 349],
    [196, 247, 294, 392],
  ];
  music ??= chords.flatMap((chord) => chord.flatMap((pitch) => note([pitch, chord[0]! / 2], 18, 0.08)));
  return music[tick % music.length]!;
}
