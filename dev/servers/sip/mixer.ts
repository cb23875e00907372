import type { Call, Leg } from '../company/calls/index.ts';
import type { Media } from './media.ts';
import { FRAME_MS, sum, type Frame } from './samples.ts';
import { holdMusic, Voice } from './voices.ts';

/** The most frames that are made up for after a stall. Older sound is dropped. */
const MOST_BEHIND = 10;

/** Sends each softphone the sum of the other sounds in its call. This serves calls, conferences and the echo. */
export class Mixer {
  private readonly lines = new Map<Leg, Media>();
  private readonly voices = new WeakMap<Leg, Voice>();
  /** Set only while a softphone has a call. */
  private timer: NodeJS.Timeout | undefined;
  private tick = 0;

  get size(): number {
    return this.lines.size;
  }

  add(leg: Leg, media: Media): void {
    this.lines.set(leg, media);
    if (this.timer) return;
    this.tick = now();
    this.timer = setInterval(() => this.catchUp(), FRAME_MS / 2).unref();
  }

  remove(leg: Leg): void {
    this.lines.delete(leg);
    if (this.lines.size) return;
    clearInterval(this.timer);
    this.timer = undefined;
  }

  /** The voice on a leg without a softphone. By default, that of a colleague. */
  voiceOf(leg: Leg, make = Voice.colleague): Voice {
    if (!this.voices.has(leg)) this.voices.set(leg, make());
    return this.voices.get(leg)!;
  }

  /** Produces the frames that are due by the clock, as timers are late. */
  private catchUp(): void {
    const due = now();
    const calls = new Set([...this.lines.keys()].map(({ party }) => party.call));
    // All calls to a meet are heard together.
    const groups = new Map<object, Call[]>();
    for (const call of calls) {
      const key = call.bridged?.meet ?? call;
      groups.set(key, [...(groups.get(key) ?? []), call]);
    }
    for (this.tick = Math.max(this.tick, due - MOST_BEHIND); this.tick < due; this.tick++) {
      for (const group of groups.values()) this.mix(group);
    }
  }

  private mix(calls: Call[]): void {
    const talking = calls
      .flatMap(({ parties }) => parties.flatMap(({ legs }) => legs))
      .filter((leg) => leg.state === 'talking' && leg !== leg.party.call.bridged?.leg);
    const softphones = talking.filter((leg) => this.lines.has(leg));
    const said = new Map<Leg, Frame | undefined>(softphones.map((leg) => [leg, this.lines.get(leg)!.read()]));
    // Colleagues repeat only real people, as two of them would otherwise repeat each other for ever.
    const real = sum([...said.values()]);
    for (const leg of talking) if (!said.has(leg)) said.set(leg, this.voiceOf(leg).next(real));

    for (const leg of softphones) {
      const others = talking.filter((other) => other !== leg);
      const frame = others.length ? sum(others.map((other) => said.get(other))) : holdMusic(this.tick);
      this.lines.get(leg)!.write(frame, this.tick);
    }
  }
}

const now = () => Math.floor(performance.now() / FRAME_MS);
