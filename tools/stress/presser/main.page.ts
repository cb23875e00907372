import type { App } from '../desk.ts';
import { acts } from './acts.ts';
import { areaOf, generalise, last, LAYERS } from './areas.ts';
import { isAnswered, note, overhear, seen } from './effects.ts';
import { findTargets, idOf, isReachable, type Act, type Target } from './targets.ts';
import { wrongTexts } from './texts.ts';

declare const app: App;

/** What can be pressed on the screen, and texts that should not be there. */
export interface Screen {
  targets: Target[];
  wrong: string[];
}

export interface Outcome extends Screen {
  /** The effects of the press. Undefined if there was nothing to press. */
  effects: string[] | undefined;
}

/** How long to wait for an effect, in ms. If it comes later, the press seems dead. */
const ANSWER = 1000;
/** Shorter for context menus and hovering, which most places don't have. */
const SHORT_ANSWER = 300;
const SHORTLY_ANSWERED: Act[] = ['menu', 'hold', 'hover'];
/** Longer for searches, which begin when the user stops typing, and which ask servers. */
const SEARCH = 1200;
const LONGEST_WAY = 3000;
const QUIET = 80;
const LONGEST_CHANGE = 800;
const LONGEST_MOVE = 6000;
const LONGEST_SPIN = 12_000;

/** Elements that are already chosen: pressing them again has no effect. */
const CHOSEN =
  '[aria-selected=true], [aria-current]:not([aria-current=false]), [aria-checked=true]:not([role=switch]), :checked';

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

function look(): Screen {
  const targets = [...findTargets().values()].map(({ target }) => target);
  return { targets, wrong: wrongTexts() };
}

const findSpinner = () =>
  [...document.querySelectorAll('.spinner')].find((each) => each.checkVisibility() && isReachable(each));

/** Waits for an effect, and then until nothing moves. Reports a spinner that doesn't end. */
async function settle(answer: number): Promise<string[]> {
  const start = performance.now();
  const isSince = (moment: number, ms: number) => performance.now() - moment < ms;
  const isMoving = () =>
    !app.kivo.app.userInputEnabled || (isSince(seen.changedAt, QUIET) && isSince(start, LONGEST_CHANGE));
  while (!isAnswered() && isSince(start, answer)) await pause(20);
  while (isMoving() && isSince(start, LONGEST_MOVE)) await pause(20);
  while (findSpinner() && isSince(start, LONGEST_SPIN)) await pause(50);
  const spinner = findSpinner();
  return spinner ? [`an endless spinner on ${areaOf(spinner)}`] : [];
}

/** The last call of the stand-in for the native parts. */
const newestHostCall = () => (window as { shell?: { calls: unknown[] } }).shell?.calls.at(-1);

const questionNow = () =>
  document.querySelector<HTMLElement>('dialog[open]')?.innerText.replace(/\s+/g, ' ').slice(0, 200) ?? '';

async function press(target: Target): Promise<Outcome> {
  const element = findTargets().get(idOf(target))?.element;
  element?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  // Two frames, until the scrolling has been reported and the new rows are drawn.
  for (let frames = 0; frames < 2; frames++) await new Promise(requestAnimationFrame);
  if (!element || !isReachable(element)) return { ...look(), effects: undefined };
  const before = { focus: document.activeElement, hostCall: newestHostCall(), question: questionNow() };
  const isChosen = element.matches(CHOSEN);
  seen.effects = [];
  // All rows of a page have the same menu.
  last.press = `${target.what.replace(/^row\b.*/, 'a row')} on ${target.area}`;
  acts[target.act](element);
  if (target.act === 'type') await pause(SEARCH);
  const spinning = await settle(SHORTLY_ANSWERED.includes(target.act) ? SHORT_ANSWER : ANSWER);
  if (isChosen) note('is chosen already');
  if (document.activeElement !== before.focus) note('moves the focus');
  if (newestHostCall() !== before.hostCall) note('calls the host');
  if (questionNow() !== before.question) seen.effects.push(`says "${questionNow()}"`);
  const { targets, wrong } = look();
  return { targets, wrong: [...wrong, ...spinning], effects: isAnswered() ? seen.effects : [] };
}

/** The close button of the stand-in for the dialler, which lies over the app. */
const BACK = '[aria-label="The phone’s dialler"] button';

/** Closes all menus and dialogs. */
async function closeLayers(): Promise<Screen> {
  document.querySelector<HTMLElement>(BACK)?.click();
  for (let layers = 0; layers < 9; layers++) {
    const layer = [...document.querySelectorAll(LAYERS)].at(-1);
    layer?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }));
    if (!layer) break;
    await pause(50);
  }
  return look();
}

/** Closes all pages and goes to the first one. */
async function goHome(): Promise<Screen> {
  await closeLayers();
  app.kivo.app.sendBroadcastMessage({ name: 'hideMobileSearch' });
  const pageName = app.USER.isTelephonyOnlyMode() ? 'phonecallhistory' : 'notifications';
  app.kivo.app.sendBroadcastMessage({ name: 'showPage', pageName });
  const start = performance.now();
  let screen = look();
  // Repeated, as what covers the page may take its time to go.
  while (
    !screen.targets.some(({ area }) => area === pageName || area === 'shortcuts') &&
    performance.now() - start < LONGEST_WAY
  ) {
    await pause(50);
    screen = look();
  }
  return screen;
}

const presser = { generalise, press, closeLayers, goHome };
export type Presser = typeof presser;

overhear();
Object.assign(window, { presser });
