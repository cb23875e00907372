import { ANIMATION_TIME } from '../../../calls/ui/constants.ts';
import { post, send } from '../../../core/bus.ts';
import { setClass } from '../../../core/dom/elements.ts';
import { runTransitionWithTimeout } from '../../../core/dom/transitions.ts';
import { IS_DESKTOP_CLIENT } from '../../../core/platform.ts';

/** Functions that each end a screen's slide at once. */
const slides = new WeakMap<HTMLElement, () => void>();

/** Ends a screen's slide at once, so that its end can't undo what the screen is told next. */
export function settleScreen(screen: HTMLElement): void {
  slides.get(screen)?.();
}

/** Slides a call's or a meeting's screen in or out, over the pages beside the list. */
export function animateScreen(screen: HTMLElement, show: boolean, done?: () => void): void {
  settleScreen(screen);
  if (!show && !screen.offsetParent) return done?.();
  const end = () => {
    if (slides.get(screen) !== end) return;
    slides.delete(screen);
    screen.inert = false;
    done?.();
    screen.classList.remove('animate-screen', 'show');
    post('screenTransitionComplete');
  };
  slides.set(screen, end);
  send('screenTransitionStarting');
  // A page may want to open something in the room that becomes free.
  if (!show && IS_DESKTOP_CLIENT) send('modeChanged', { type: 'screenClosed' });

  screen.inert = !show;
  screen.classList.add('animate-screen');
  setClass(screen, 'show', !show);
  // Reading the width also forces a layout, from which the transition starts.
  const newShortCutWidth = screen.offsetWidth;
  runTransitionWithTimeout(screen, () => setClass(screen, 'show', show), end, ANIMATION_TIME);
  send('callScreenTransitioning', { newShortCutWidth });
}
