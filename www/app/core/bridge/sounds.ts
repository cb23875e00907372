import { reportException } from '../namespace.ts';
import { isDesktopHost, quendar } from './shell.ts';

/** A playing sound: the shell's number for it or, on the desktop host, an element of the page. */
export type Sound = number | HTMLAudioElement;

let lastSound = 0;

export const sounds = {
  /** The volume goes from 0 to 100. */
  playSound(file: string, type = '', volume?: unknown, loop?: unknown, output?: unknown): Sound | null {
    const level = typeof volume === 'number' ? volume : 100;
    if (isDesktopHost()) return file && type ? playInPage(file, level, Boolean(loop)) : null;
    if (typeof file !== 'string' || !file) return null;
    const path = typeof output === 'number' ? output : 0;
    quendar().playSound(++lastSound, file, type, level, Boolean(loop), path);
    return lastSound;
  },
  stopSound(sound?: Sound | null): void {
    if (typeof sound === 'number') quendar().stopSound(sound);
    else sound?.pause();
  },
};

function playInPage(file: string, level: number, loop: boolean): HTMLAudioElement {
  const sound = new Audio(file);
  sound.volume = level / 100;
  sound.loop = loop;
  sound.play().catch(reportException);
  return sound;
}
