import { kivo } from '../kivo.ts';

/** The host shell's lifecycle calls. Which of the app's operations each one runs is set on `kivo`. */
export const lifecycleEntries = {
  _onKivoResume(): void {
    kivo.paused = false;
    kivo.onResume?.();
    kivo.v.onResume?.();
  },
  _onKivoPause(user = false): void {
    kivo.paused = true;
    kivo.onPause?.(user);
    kivo.v.onPause?.(user);
  },
  _onKivoEnterBackground(): void {
    kivo.backgrounded = true;
    kivo.handleEnterBackground?.();
  },
  _onKivoEnterForeground(): void {
    kivo.backgrounded = false;
    kivo.handleEnterForeground?.();
  },
};
