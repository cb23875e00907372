import type { Quendar } from '../app/core/bridge/shell.ts';
import { atNextGesture } from './gesture.ts';

const playing = new Map<number, HTMLAudioElement>();
/** The newest of the short sounds that had to wait: a row of them at once would be noise. */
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

/** Until the user has touched the page once, a browser may refuse: the sound then starts when that happens. */
async function start(id: number, sound: HTMLAudioElement): Promise<void> {
  try {
    await sound.play();
  } catch (error) {
    // A sound that was stopped fails as well.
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
