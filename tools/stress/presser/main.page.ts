import type { App } from '../desk.ts';
import { acts } from './acts.ts';
import { areaOf, generalise, last, LAYERS } from './areas.ts';
import { isAnswered, note, overhear, seen } from './effects.ts';
import { findTargets, idOf, isReachable, type Act, type Target } from './targets.ts';
import { wrongTexts } from './texts.ts';

declare const app: App;

/** What the screen offers now, and what it shows and shouldn't. */
export interface Screen {
  targets: Target[];
  wrong: string[];
}

export interface Outcome extends Screen {
  /** What the press has changed or asked for. Undefined when there was nothing to press. */
  effects: string[] | undefined;
}

/** In ms. Whatever answers later seems dead. */
const ANSWER = 1000;
/** Most places have no menu, and show nothing to a pointer that passes. */
const SHORT_ANSWER = 300;
const SHORTLY_ANSWERED: Act[] = ['menu', 'hold', 'hover'];
/** A search begins when the typing has stopped, and asks servers. */
const SEARCH = 1200;
const LONGEST_WAY = 3000;
const QUIET = 80;
const LONGEST_CHANGE = 800;
const LONGEST_MOVE = 6000;
const LONGEST_SPIN = 12_000;

/** The present choice: pressing it again changes nothing. */
const CHOSEN =
  '[aria-selected=true], [aria-current]:not([aria-current=false]), [aria-checked=true]:not([role=switch]), :checked';

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

function look(): Screen {
  const targets = [...findTargets().values()].map(({ target }) => target);
  return { targets, wrong: wrongTexts() };
}

const findSpinner = () =>
  [...document.querySelectorAll('.spinner')].find((each) => each.checkVisibility() && isReachable(each));

/** Waits for an answer, and then until nothing moves. Tells of a spinner that doesn't end. */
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

/** Of the stand-in of the native parts. */
const newestHostCall = () => (window as { shell?: { calls: unknown[] } }).shell?.calls.at(-1);

const questionNow = () =>
  document.querySelector<HTMLElement>('dialog[open]')?.innerText.replace(/\s+/g, ' ').slice(0, 200) ?? '';

async function press(target: Target): Promise<Outcome> {
  const element = findTargets().get(idOf(target))?.element;
  element?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  // Until the scrolling has been reported, and the rows that it has brought are drawn.
  for (let frames = 0; frames < 2; frames++) await new Promise(requestAnimationFrame);
  if (!element || !isReachable(element)) return { ...look(), effects: undefined };
  const before = { focus: document.activeElement, hostCall: newestHostCall(), question: questionNow() };
  const isChosen = element.matches(CHOSEN);
  seen.effects = [];
  // All rows of a page share what their menus hold.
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

/** Of the stand-in's dialler, which lies over the app. */
const BACK = '[aria-label="The phone’s dialler"] button';

/** Out of every menu and dialog. */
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

/** From there to the first page. */
async function goHome(): Promise<Screen> {
  await closeLayers();
  app.kivo.app.sendBroadcastMessage({ name: 'hideMobileSearch' });
  const pageName = app.USER.isTelephonyOnlyMode() ? 'phonecallhistory' : 'notifications';
  app.kivo.app.sendBroadcastMessage({ name: 'showPage', pageName });
  const start = performance.now();
  let screen = look();
  // What covers it may take its time to go.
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
