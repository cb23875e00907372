/*
 * Gives the app the browser's microphones, speakers and cameras, remembers which microphone and
 * speaker it picked, and plays sounds on them. The app works through `zamPlugin`: a pick lands in
 * `chosen`, which the calls' microphone and later sounds read. The sound of calls runs from the
 * captured microphone through an audio graph into one output stream, which stays the same while
 * the capture behind it is swapped. When devices change, for real or through `plug`, the app is
 * made to fetch the list again.
 */
import type { MediaDevice } from '../../../../www/app/softphone/devices.ts';
import { app } from '../../app.ts';
import { answer, provide, shell, type Facility } from '../../shell.ts';

/** The browser's ids of the chosen devices. A system's default has the same id as microphone and as speaker. */
type Devices = { microphone: string; speaker: string };

const kinds = {
  audioinput: { Category: 'Audio', Direction: 'Capture' },
  audiooutput: { Category: 'Audio', Direction: 'Render' },
  videoinput: { Category: 'Video', Direction: 'Capture' },
};
const classes: Record<string, string> = { default: 'Default', communications: 'Communication' };

const chosen: Devices = { microphone: '', speaker: '' };
const unplugged = new Set<string>();
const playing = new Map<string, HTMLAudioElement>();
let known: MediaDevice[] = [];
/** The sound that calls send. It goes through `line`, so that the microphone can be changed during a call. */
let input: { sound: AudioContext; line: MediaStreamAudioDestinationNode; source?: MediaStream } | undefined;

/** Plays the sound of all calls. */
export const speaker = new Audio();

/**
 * The app's ids are `kind:deviceId`, so "audioinput:abc" gives "abc". Without a colon, `indexOf`
 * gives -1 and the whole text is kept.
 */
const browserIdOf = (id = ''): string => id.slice(id.indexOf(':') + 1);

async function getAVDevices(): Promise<string> {
  const found = (await navigator.mediaDevices?.enumerateDevices()) ?? [];
  // `known` also keeps the unplugged devices, so that `mishaps` can offer to plug them in again.
  // Only the returned list leaves them out.
  known = found.map(({ kind, deviceId, label }) => ({
    ID: `${kind}:${deviceId}`,
    Name: label || `The system's ${kind}`,
    Class: classes[deviceId] ?? 'Other',
    ...kinds[kind],
  }));
  shell.changed();
  return JSON.stringify(known.filter(({ ID }) => !unplugged.has(ID)));
}

function selectAVDevice(text: string): void {
  const { ID, Category, Direction }: MediaDevice = JSON.parse(text);
  if (Category !== 'Audio') return;
  const id = browserIdOf(ID);
  if (Direction === 'Render') return route(speaker, (chosen.speaker = id));
  if (id === chosen.microphone) return;
  chosen.microphone = id;
  // A new microphone needs a new capture, which takes time and may fail. If no call sound is open,
  // only the choice is kept, for the next `openMicrophone`.
  connectMicrophone().catch(console.warn);
}

function route(player: HTMLAudioElement, id: string): void {
  // In a browser without `setSinkId` the whole chain is skipped, `catch` included, and the sound
  // stays on the default output.
  player.setSinkId?.(id === 'default' ? '' : id).catch(console.warn);
}

export async function openMicrophone(): Promise<MediaStream> {
  closeMicrophone();
  const sound = new AudioContext();
  // `input` must be set before `connectMicrophone` runs, as that returns at once without it.
  const { line } = (input = { sound, line: sound.createMediaStreamDestination() });
  await connectMicrophone();
  return line.stream;
}

async function connectMicrophone(): Promise<void> {
  const [wanted, deviceId] = [input, chosen.microphone];
  if (!wanted) return;
  const source = await navigator.mediaDevices.getUserMedia({ audio: deviceId ? { deviceId } : true });
  // The browser may ask the user first, so the sound can be closed or another microphone chosen
  // meanwhile. If A is requested and then B, the late stream of A no longer matches `chosen` and
  // is stopped, or its capture would stay on.
  if (input !== wanted || deviceId !== chosen.microphone) return release(source);
  // The old capture ends only now, so a failed request leaves the former microphone working.
  release(wanted.source);
  wanted.source = source;
  wanted.sound.createMediaStreamSource(source).connect(wanted.line);
}

export function closeMicrophone(): void {
  release(input?.source);
  void input?.sound.close();
  input = undefined;
}

function release(stream: MediaStream | undefined): void {
  for (const track of stream?.getTracks() ?? []) track.stop();
}

/**
 * Plays a resource. Its name is a path with dots, such as "www.resources.DTMF.tone5.wav", and also serves as the
 * handle.
 */
function playback(
  resource: string,
  loop: boolean,
  _volume?: number,
  _path?: number,
  deviceId?: string,
): void {
  stopPlayback(resource);
  const file = resource.replace(/^www\./, '').replace(/\.(?=.*\.)/g, '/');
  const player = Object.assign(new Audio(file), { loop });
  playing.set(resource, player);
  route(player, browserIdOf(deviceId) || chosen.speaker);
  // Fails if it is stopped before it has begun.
  player.play().catch(() => {});
}

function stopPlayback(resource: string): void {
  playing.get(resource)?.pause();
  playing.delete(resource);
}

/**
 * Only hides the device from the app's list or shows it again. The browser still has it, and
 * `chosen` stays as it is.
 */
function plug(id: string, isPlugged: boolean): void {
  if (isPlugged) unplugged.delete(id);
  else unplugged.add(id);
  tellChange();
}

const tellChange = () => answer(() => void app.AVDEVICEMODEL.getDevicesFromNative());

/** A Windows shell's microphones, speakers and cameras, and its player of sounds. */
export const mediaDevices: Facility = {
  name: 'Devices',
  platforms: ['win10'],
  install() {
    provide('zamPlugin', { getAVDevices, selectAVDevice, playback, stopPlayback });
    navigator.mediaDevices?.addEventListener('devicechange', tellChange);
    shell.hands.devices = {
      chosen,
      plug,
      // Sounds that ran to their end stay in the map until they are stopped or played again, so
      // they are left out here.
      playing: () => [...playing].flatMap(([name, { ended }]) => (ended ? [] : name)),
    };
  },
  mishaps: () =>
    Object.fromEntries(
      known.map(({ ID, Name }) => {
        const isOut = unplugged.has(ID);
        return [`${isOut ? 'Plug in' : 'Unplug'} ${Name}`, () => plug(ID, isOut)];
      }),
    ),
};
