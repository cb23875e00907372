import { openDevices } from './devices.ts';
import { toPcm, wavOf } from './wav.ts';

/** In Hz. At this rate, a minute stays under 6 MB. */
const highestRate = 48_000;

/** In ms. */
const LONGEST_START = 8000;

export class NoSpeaker extends Error {}

function newContext(): AudioContext {
  const context = new AudioContext();
  if (context.sampleRate <= highestRate) return context;
  void context.close();
  return new AudioContext({ sampleRate: highestRate });
}

/**
 * Records until the signal is aborted, and gives what makes a file of it. The samples are taken by hand: browsers'
 * own recorders write no WAV.
 */
export async function recordMicrophone(signal: AbortSignal, unplugged: () => void): Promise<() => Blob> {
  const stream = await openDevices({ audio: true, video: false }, signal);
  const context = newContext();
  signal.addEventListener('abort', () => void context.close());
  stream.getAudioTracks()[0]?.addEventListener('ended', unplugged, { signal });
  await context.audioWorklet.addModule('assets/wz-chat-recorder.js');
  signal.throwIfAborted();

  const blocks: Int16Array<ArrayBuffer>[] = [];
  const tap = new AudioWorkletNode(context, 'wz-chat-tap', { channelCount: 1, channelCountMode: 'explicit' });
  tap.port.addEventListener('message', ({ data }) => blocks.push(toPcm(data)), { signal });
  tap.port.start();
  // The worklet outputs silence. It is connected because only nodes that lead to the output are run.
  context.createMediaStreamSource(stream).connect(tap).connect(context.destination);
  await start(context);
  return () => wavOf(blocks, context.sampleRate);
}

/** Starts the recording. Without any sound output, Firefox never runs it, and raises no error. */
async function start(context: AudioContext): Promise<void> {
  let patience: ReturnType<typeof setTimeout> | undefined;
  const missing = new Promise<never>((_, reject) => {
    patience = setTimeout(() => reject(new NoSpeaker('No sound output runs')), LONGEST_START);
  });
  await Promise.race([context.resume(), missing]).finally(() => clearTimeout(patience));
}
