import { post } from '../bus.ts';
import { METRICS } from './metrics.ts';

let fullscreen = false;

/** Whether the call or meeting takes the whole window, in layouts that show list and detail side by side. */
export const FULLSCREEN = {
  /** The message that tells of a change. Its field `fullscreen` has the new state. */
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
