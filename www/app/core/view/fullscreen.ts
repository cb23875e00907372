import { post } from '../bus.ts';
import { METRICS } from './metrics.ts';

let fullscreen = false;

/** Whether the call or meeting takes the whole window where list and detail stand side by side. */
export const FULLSCREEN = {
  /** Announced with the new state as `fullscreen`. */
  CHANGE_EVENT: 'fullscreenChanged' as const,

  getFullscreen: (): boolean => fullscreen,

  setFullscreen(on: boolean): void {
    if (Boolean(on) === fullscreen) return;
    fullscreen = !fullscreen;
    post(FULLSCREEN.CHANGE_EVENT, { fullscreen });
  },

  toggleFullscreen(): void {
    FULLSCREEN.setFullscreen(!fullscreen);
  },

  getCanToggle: (): boolean => METRICS.isSplitScreenWithCall(),
};
