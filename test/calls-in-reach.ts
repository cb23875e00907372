import type { BrowserContext } from 'playwright-core';
import type { settings } from '../www/app/core/settings/tree.ts';
import type { globals } from '../www/app/globals.ts';

/** The window of a frame. It has these only if the app runs there. */
type Frame = Partial<typeof globals & { settings: typeof settings }>;

/** What a press has to find: the first for each call, the others where the call is of that kind. */
const ways = {
  any: [
    // "Accept", "Decline" and "End Call" on a call's screen.
    '.inboundcall :is(.go, .end, .inbound-decline)',
    '.incall :is(.go, .incall-end-btn)',
    // Who rings, above whatever covers that screen.
    '.ringing-card-button',
    // The strips that lead back from the pages.
    '.minimised > .call-banner:enabled',
    '.picking-banner',
    '.phone-return',
    '.return-to-call',
    // What takes the tap on a picture that fills the screen, or the phone's picture itself: the buttons then come back.
    'body:has(.video-full-screen) > :is(.blocker, #native-video)',
  ],
  /** Out of what the user has opened during the talk. A call that rings shows above it. */
  answered: [
    '.popup-outer .modal-close',
    '.vx-modal .exit-button',
    '.popup-outer .dialog button:enabled',
    '.transfer-footer button',
    // A choice closes its dialog, which then needs no button.
    '.popup-outer:not(:has(button)) [role=option]',
    // "Cancel", beside the box of a phone's search.
    '.mob-search-container .header-custom-right',
  ],
  /** Where the call is a meeting's voice: out of the meeting, and back to its page. */
  meeting: ['.meet-controls .end', '.meet-bar'],
  /** The desktop's own small window for a call, which lies outside the app's frame. */
  desktop: ['#floater button'],
};

/** An iPhone's own screen for who rings: whatever the page shows lies below it, which its stand-in can't play. */
const iphoneRings = '[aria-label="The phone rings"]:not([hidden])';

/**
 * What lies below these counts: menus close upon a press beside them, and the stand-in for a phone's own dialler is no
 * part of the page.
 */
const transparent =
  '.fullscreenblocker, .contextmenu-blocker, .dropdown-blocker, :has(> [aria-label="The phone’s dialler"])';

/**
 * Fails the test by an uncaught error when a call rings or runs in one of the pages and no press leads to it for more
 * than a second.
 */
export async function watchCalls(context: BrowserContext): Promise<void> {
  // The compiler may add calls of `__name`.
  const known = [ways, transparent, iphoneRings].map((each) => JSON.stringify(each)).join();
  await context.addInitScript(`{ const __name = (named) => named; (${watch})(${known}) }`);
}

/**
 * Runs in each frame. Those without the app have no calls. `wayToCall` tells what the last look has found. While a way
 * is sought, the second runs that decides: whoever presses at random waits for its end.
 */
function watch(known: typeof ways, layers: string, system: string): void {
  const INTERVAL = 100;
  const LOOKS = 10;
  const RINGING = 1;
  /** From the answer, or the other side's ringing, to the end. */
  const RUNNING = [2, 3, 4];
  const app = window as unknown as Frame;
  // The browser's own, before a test installs its clock.
  const wait = window.setTimeout.bind(window);
  const draw = window.requestAnimationFrame.bind(window);
  let misses = 0;
  let time = 0;

  /** The calls that the user should find on this screen. */
  const shownCalls = () =>
    (app.CALLS?.currentCalls ?? []).filter((call) => {
      if (call.state !== RINGING && !RUNNING.includes(call.state)) return false;
      // A desk phone's calls show only where the user wants them.
      return call.pspCall || call.ehduNumber || app.settings!.fullCTIEnabled;
    });

  const isHit = (button: Element) => {
    const { left, top, width, height } = button.getBoundingClientRect();
    const found = button.ownerDocument.elementsFromPoint(left + width / 2, top + height / 2);
    const hit = found.find((element) => !element.closest(layers));
    // For a moment, the buttons of a call that has just come let the mouse through.
    const isComing = button.closest('[data-changed]') !== null && hit?.contains(button);
    return isComing || button.contains(hit ?? null);
  };
  const finds = (place: Document, selectors: string[]) =>
    [...place.querySelectorAll(selectors.join())].some(isHit);

  const look = () => {
    // While a test has stopped the page's clock, nothing can come or go.
    const isStopped = time === (time = Date.now());
    const calls = shownCalls();
    const frame = window.frameElement;
    const wanted = [...known.any];
    if (calls.every(({ state }) => state !== RINGING)) wanted.push(...known.answered);
    if (calls.some((call) => app.MEET_MODEL!.callIsMeetCall(call))) wanted.push(...known.meeting);
    const isReached =
      !calls.length ||
      document.hidden ||
      document.querySelector(system) ||
      ((!frame || frame.checkVisibility()) && finds(document, wanted)) ||
      (frame && finds(frame.ownerDocument, known.desktop));
    if (isReached) misses = 0;
    else if (!isStopped && ++misses === LOOKS) {
      const top = document.elementFromPoint(innerWidth / 2, innerHeight / 2);
      const what = calls.map(({ state, displayLabel }) => `${displayLabel} (${state})`).join();
      throw new Error(`No press leads to the call of ${what}, below ${top?.outerHTML.slice(0, 300)}`);
    }
  };
  const next = () => void wait(() => draw(lookAgain), INTERVAL);
  const lookAgain = () => {
    next();
    look();
  };
  next();
  Object.assign(window, { wayToCall: () => (!misses ? 'found' : misses < LOOKS ? 'sought' : 'missed') });
}
