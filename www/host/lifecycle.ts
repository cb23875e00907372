import type { Quendar } from '../app/core/bridge/shell.ts';
import { answer, page } from './page.ts';
import { followWakeLock } from './wake-lock.ts';

/**
 * How long the page must be hidden to count as absent, in ms. Each return costs the server several calls, so a
 * short look at another tab doesn't count.
 */
const ABSENCE = 5 * 60_000;

let lastShown = 0;

export function followVisibility(): void {
  lastShown = Date.now();
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) {
      lastShown = Date.now();
      page._onKivoEnterBackground();
    } else {
      followWakeLock();
      page._onKivoEnterForeground();
      resumeAfterAbsence();
    }
  });
  // A computer may go to sleep without hiding the page: then only the clock shows the absence.
  setInterval(() => {
    if (!document.hidden) resumeAfterAbsence();
  }, ABSENCE / 5);
}

function resumeAfterAbsence(): void {
  const absence = Date.now() - lastShown;
  lastShown = Date.now();
  if (absence >= ABSENCE) page._onKivoResume();
}

const tellSize = () => page._onSize(window.innerWidth, window.innerHeight);

export const lifecycle: Pick<Quendar, 'onStart' | 'onResize'> = {
  onStart: () =>
    answer(() => {
      tellSize();
      // The page may have been opened in a background tab.
      if (document.hidden) page._onKivoEnterBackground();
    }),
  onResize: () => answer(tellSize),
};
