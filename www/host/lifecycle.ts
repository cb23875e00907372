import type { Quendar } from '../app/core/bridge/shell.ts';
import { answer, page } from './page.ts';
import { followWakeLock } from './wake-lock.ts';

/** Each resume costs the server several calls, so a look at another tab is no absence. In ms. */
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
  // A computer that sleeps need not hide the page first: then only the clock tells.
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
      // A page may start in a tab that nobody looks at.
      if (document.hidden) page._onKivoEnterBackground();
    }),
  onResize: () => answer(tellSize),
};
