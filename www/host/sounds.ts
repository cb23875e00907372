import type { Quendar } from '../app/core/bridge/shell.ts';
import { atNextGesture } from './gesture.ts';

const playing = new Map<number, HTMLAudioElement>();
/** The latest of the short sounds that have to wait. Only that one is played, as several at once would be noise. */
let lastWaiting = 0;

export const sounds: Pick<Quendar, 'playSound' | 'stopSound'> = {
  playSound(id, file, _type, volume, loop) {
    const sound = new Audio(file);
    sound.volume = Math.min(Math.max(volume / 100, 0), 1);
    sound.loop = loop;
    sound.onended = () => playing.delete(id);
    playing.set(id, sound);
    void start(id, sound);
  },
  stopSound(id) {
    playing.get(id)?.pause();
    playing.delete(id);
  },
};

/**
 * Starts a sound. A browser may refuse until the user has first touched the page: the sound then starts at that
 * moment.
 */
async function start(id: number, sound: HTMLAudioElement): Promise<void> {
  try {
    await sound.play();
  } catch (error) {
    // Playing also fails when the sound was stopped.
    if (!playing.has(id)) return;
    if ((error as Error).name !== 'NotAllowedError') {
      playing.delete(id);
      console.warn(`${sound.src} cannot be played`, error);
      return;
    }
    if (!sound.loop) {
      if (playing.get(lastWaiting)?.paused) playing.delete(lastWaiting);
      lastWaiting = id;
    }
    atNextGesture(() => {
      if (playing.has(id)) void start(id, sound);
    });
  }
}
