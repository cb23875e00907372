import { DEFAULT_PATH, PLAYER_PATH } from '../../core/audio-paths.ts';
import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { slots } from '../../core/slots.ts';
import { roof } from '../../core/roof.ts';
import { facts } from '../../core/facts.ts';

/** What a toast is about, which decides how its tone is played. */
export interface ToastTags {
  PSP?: boolean;
  call?: boolean;
  error?: boolean;
}

const BUSY_MS = 1000;
const OTHER_MS = 500;

/** Plays a tone over and over until the result is called. */
export function repeatTone(type: string, file: string, tags: ToastTags): () => void {
  const { toneType } = roof.TONES;
  const isCallTone = type === toneType.Busy || type === toneType.Invalid;
  if (build.win10) {
    if (isCallTone && tags.PSP && tags.call) return playNatively(file);
    return playAgainAndAgain(file, type === toneType.Busy ? BUSY_MS : OTHER_MS);
  }
  const path = facts.callAudioPath() ?? DEFAULT_PATH;
  const sound = kivo.playSound(file, 'audio/wav', 100, true, path);
  if (sound === null) return playAgainAndAgain(file, type === toneType.Busy ? BUSY_MS : OTHER_MS);
  return () => kivo.stopSound(sound);
}

function playNatively(file: string): () => void {
  slots.PLATFORM_PLUGIN?.playback(file, true, -1, PLAYER_PATH, '');
  LOG.d('Toast', `showToast()-launched native player to play tone:${file}`);
  return () => {
    slots.PLATFORM_PLUGIN?.stopPlayback(file);
    LOG.d('Toast', `onClose(): stopped native player, tone=${file}`);
  };
}

function playAgainAndAgain(file: string, every: number): () => void {
  let sound: ReturnType<typeof kivo.playSound> = null;
  const timer = setInterval(() => (sound = kivo.playSound(file, 'audio/wav', 100)), every);
  return () => {
    clearInterval(timer);
    kivo.stopSound(sound);
  };
}
