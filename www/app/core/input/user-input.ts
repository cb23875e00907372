import { roof } from '../roof.ts';
import { build } from '../build.ts';
import { send } from '../bus.ts';
import { hearPresses } from './gestures.ts';
import { kivo } from '../kivo.ts';
import { LOG } from '../log.ts';
import { tryCall } from '../namespace.ts';
import { startGestures } from './recogniser.ts';
import { slots } from '../slots.ts';
import { ViewUtils } from '../view/view-utils.ts';

/** Longer than any movement during which screens switch input off: whoever did so has lost sight of its end. */
const LONGEST_OFF_MS = 5000;

/** Android's web views from this release on leave all touches to the page. */
const TOUCHES_ARE_OURS = 5;

export function initEventHandlers(): void {
  hearPresses();
  const allOurs = build.android && Number(kivo.platformData?.OJ) >= TOUCHES_ARE_OURS;
  roof.App.gestureRecogniser = startGestures(document.body, {
    touchAction: allOurs ? 'none' : 'pan-y',
    onInput() {
      roof.App.lastInteraction = Date.now();
      tryCall(kivo.app.checkIfStillAway);
    },
  });

  // An object near the screen is a cheek, and must not press buttons.
  slots.PLATFORM_PLUGIN?.onProximityChanged((near) => ViewUtils.mainDivBlocker?.kivoDisplay(near));
  guardPage();
}

/** What the browser does by itself to a page of documents, and must not do to an app. */
function guardPage(): void {
  const { body } = document;
  if (build.win10 || build.osx || build.browser) body.onselectstart = null;
  // A file dropped beside its place would be opened instead of the app.
  for (const name of ['drop', 'dragover']) body.addEventListener(name, (event) => event.preventDefault());
  // Tiles and rows are dragged by their pictures too. Firefox doesn't know the style that leaves those in their place.
  body.addEventListener('dragstart', (event) => {
    const isHeld = event.target instanceof Element && event.target.matches('a, img');
    if (event instanceof DragEvent && isHeld) event.preventDefault();
  });
  // Links that serve as buttons lead to "#": each press would become a step of the back button.
  body.addEventListener('click', (event) => {
    if ((event.target as Element).closest('a[href="#"]')) event.preventDefault();
  });
  body.addEventListener('scroll', () => body.scrollTop && (body.scrollTop = 0), { capture: true });
}

let wakeUp: ReturnType<typeof setTimeout> | undefined;

/** Screens switch all input off while something moves. The last call wins. */
export function enableUserInput(on: boolean): void {
  kivo.log(`enableUserInput(enable=${on})`);
  roof.App._userInputEnabled = on;
  roof.App.gestureRecogniser?.enable(on);
  if (build.canOverlayUi) send('userInputChanged');
  clearTimeout(wakeUp);
  if (on) return;
  wakeUp = setTimeout(() => {
    LOG.e('App', `Input was off for ${LONGEST_OFF_MS} ms: switching it on`);
    enableUserInput(true);
  }, LONGEST_OFF_MS);
}
