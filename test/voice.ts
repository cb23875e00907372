import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import type { PSP } from '../www/app/softphone/index.ts';
import type { Hands } from './hands.ts';

/** The arguments for a browser with sound. */
export const voiceArgs = [
  '--use-fake-ui-for-media-stream',
  '--use-fake-device-for-media-stream',
  '--allow-loopback-in-peer-connection',
  '--autoplay-policy=no-user-gesture-required',
];

/** The pitch of each person's voice, in Hz. None is an overtone of another, or near a note of the hold music. */
const pitches = { ann: 500, bob: 800, dev: 1270 };
export type Speaker = keyof typeof pitches;

interface Talking {
  PSP: typeof PSP;
  shell?: { hands: { softphone?: { speaker: HTMLAudioElement } } };
  /** All tracks that the page was given or has copied. */
  microphones: MediaStreamTrack[];
  /** Called in place of the browser's question for permission. */
  askForMicrophone(): Promise<void>;
  /** The ids of the microphones that are unplugged. */
  unplugged: string[];
  ear?: { stream: MediaStream; analyser: AnalyserNode };
  sound?: AudioContext;
}

/**
 * Gives the page a microphone with the person's voice; all others than the default one have Dev's. Call this before the
 * page loads.
 */
export async function giveVoice(page: Page, speaker: Speaker): Promise<void> {
  await page.addInitScript(
    ([own, other]) => {
      const window = globalThis as unknown as Talking;
      window.microphones = [];
      window.askForMicrophone = async () => {};
      window.unplugged = [];
      navigator.mediaDevices.getUserMedia = async (wishes) => {
        await window.askForMicrophone();
        const device = Object(wishes?.audio).deviceId?.exact ?? 'default';
        if (window.unplugged.includes(device)) throw new DOMException('', 'NotFoundError');
        const frequency = device === 'default' ? own : other;
        const sound = (window.sound ??= new AudioContext());
        const [voice, line] = [
          new OscillatorNode(sound, { frequency }),
          sound.createMediaStreamDestination(),
        ];
        // Not louder, as clipping would add other tones.
        voice.connect(new GainNode(sound, { gain: 0.2 })).connect(line);
        voice.start();
        const [track] = line.stream.getTracks();
        track!.getSettings = () => ({ deviceId: device });
        window.microphones.push(track!);
        return line.stream;
      };
      const { clone } = MediaStream.prototype;
      MediaStream.prototype.clone = function () {
        const copy = clone.call(this);
        const [source] = this.getTracks();
        for (const track of copy.getTracks()) track.getSettings = () => source!.getSettings();
        window.microphones.push(...copy.getTracks());
        return copy;
      };
    },
    [pitches[speaker], pitches.dev],
  );
}

/** Pulls out the microphones with these ids, plugs all others in, and tells the page so like a browser. */
export function unplug(page: Page, ...ids: string[]): Promise<void> {
  return page.evaluate((unplugged) => {
    const window = globalThis as unknown as Talking;
    window.unplugged = unplugged;
    for (const track of window.microphones) {
      if (track.readyState === 'ended' || !unplugged.includes(String(track.getSettings().deviceId))) continue;
      track.stop();
      track.dispatchEvent(new Event('ended'));
    }
    navigator.mediaDevices.dispatchEvent(new Event('devicechange'));
  }, ids);
}

/** What can be heard from the page's loudspeaker now: the names of people, and "music". */
export async function heard(page: Page): Promise<string[]> {
  const bands = Object.entries(pitches).map(([name, pitch]) => [name, pitch - 15, pitch + 15] as const);
  return page.evaluate(
    (wanted) => {
      const window = globalThis as unknown as Talking;
      const player = window.shell?.hands.softphone?.speaker ?? window.PSP.audioPlayer;
      const stream = player?.srcObject as MediaStream | null | undefined;
      if (!stream || player!.paused) return [];
      const sound = (window.sound ??= new AudioContext());
      if (window.ear?.stream !== stream) {
        window.ear = {
          stream,
          analyser: new AnalyserNode(sound, { fftSize: 8192, smoothingTimeConstant: 0 }),
        };
        sound.createMediaStreamSource(stream).connect(window.ear.analyser);
      }
      const levels = new Float32Array(4096);
      window.ear.analyser.getFloatFrequencyData(levels);
      const bin = (pitch: number) => Math.round((pitch * 8192) / sound.sampleRate);
      const isLoud = (low: number, high: number) =>
        Math.max(...levels.subarray(bin(low), bin(high) + 1)) > -45;
      return wanted.filter(([, low, high]) => isLoud(low, high)).map(([name]) => name);
    },
    [...bands, ['music', 160, 420] as const],
  );
}

/**
 * Waits until exactly these can be heard. Silence must last a while, as a stuttering line is silent for moments
 * too.
 */
export async function hears(page: Page, ...voices: (Speaker | 'music')[]): Promise<void> {
  let times = 0;
  const listen = async () => {
    const now = await heard(page);
    times = now.length ? 0 : times + 1;
    return now.length || times > 5 ? now : 'a moment of silence';
  };
  await expect.poll(listen).toEqual(voices);
}

/** Switches the softphone on like the switch in the footer, and chooses it for calls. */
export async function switchSoftphoneOn(page: Pick<Hands, 'evaluate'>): Promise<void> {
  await expect.poll(() => page.evaluate('kivo.app.loginSuccess')).toBe(true);
  await page.evaluate(`
    settings.selectedSipIndex = 0;
    SETTINGS.set('general.use_softphone', true);
    void PSP.enablePSPStack(true, true);
    PHONE.setCallUsing(WEB_RTC.cachedCreds.destId, true, true);
  `);
  await expect.poll(() => page.evaluate('PSP.isPSPReady()')).toBe(true);
}

export function openMicrophones(page: Page): Promise<number> {
  return page.evaluate(`microphones.filter((track) => track.readyState === 'live').length`);
}

/**
 * Watches the microphones and cameras that the page opens from now on. The returned function gives the state of
 * each.
 */
export async function watchDevices(page: Page): Promise<() => Promise<string[]>> {
  const tracks = await page.evaluateHandle(() => {
    const all: MediaStreamTrack[] = [];
    const ask = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
    navigator.mediaDevices.getUserMedia = (wanted) =>
      ask(wanted).then((stream) => (all.push(...stream.getTracks()), stream));
    return all;
  });
  return () => tracks.evaluate((all) => all.map(({ readyState }) => readyState));
}

/**
 * Measures the sound of a playing voice message, and keeps its peak in `loudest`. Runs in the page before all
 * other scripts.
 */
export function listenToPlayer(): void {
  const heard = Object.assign(window, { loudest: 0, player: undefined as HTMLMediaElement | undefined });
  const { play } = HTMLMediaElement.prototype;
  HTMLMediaElement.prototype.play = function () {
    if (this.src.startsWith('blob:') && heard.player !== this) {
      heard.player = this;
      const context = new AudioContext();
      const analyser = context.createAnalyser();
      context.createMediaElementSource(this).connect(analyser);
      const samples = new Float32Array(analyser.fftSize);
      setInterval(() => {
        analyser.getFloatTimeDomainData(samples);
        heard.loudest = Math.max(heard.loudest, ...samples);
      }, 20);
    }
    return play.call(this);
  };
}
