import type { App } from '../desk.ts';
import { acts } from './acts.ts';
import { areaOf, generalise, last, LAYERS } from './areas.ts';
import { note, overhear, seen } from './effects.ts';
import { findTargets, idOf, isReachable, type Target } from './targets.ts';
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
const ANSWER = 600;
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
async function settle(): Promise<string[]> {
  const start = performance.now();
  const isSince = (moment: number, ms: number) => performance.now() - moment < ms;
  const isMoving = () =>
    !app.kivo.app.userInputEnabled || (isSince(seen.changedAt, QUIET) && isSince(start, LONGEST_CHANGE));
  while (!seen.effects.length && isSince(start, ANSWER)) await pause(20);
  while (isMoving() && isSince(start, LONGEST_MOVE)) await pause(20);
  while (findSpinner() && isSince(start, LONGEST_SPIN)) await pause(50);
  const spinner = findSpinner();
  return spinner ? [`an endless spinner on ${areaOf(spinner)}`] : [];
}

/** Of the stand-in of the native parts. */
const newestHostCall = () => (window as { shell?: { calls: unknown[] } }).shell?.calls.at(-1);

async function press(target: Target): Promise<Outcome> {
  const element = findTargets().get(idOf(target))?.element;
  element?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  // Until the scrolling has been reported.
  await pause(20);
  if (!element || !isReachable(element)) return { ...look(), effects: undefined };
  const before = { focus: document.activeElement, hostCall: newestHostCall() };
  const isChosen = element.matches(CHOSEN);
  seen.effects = [];
  last.press = `${target.what} on ${target.area}`;
  acts[target.act](element);
  const spinning = await settle();
  if (isChosen) note('is chosen already');
  if (document.activeElement !== before.focus) note('moves the focus');
  if (newestHostCall() !== before.hostCall) note('calls the host');
  const { targets, wrong } = look();
  return { targets, wrong: [...wrong, ...spinning], effects: seen.effects };
}

/** Out of every menu, dialog and page, to the first one. */
async function goHome(): Promise<Screen> {
  for (let layers = 0; layers < 9; layers++) {
    const layer = [...document.querySelectorAll(LAYERS)].at(-1);
    layer?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }));
    if (!layer) break;
    await pause(50);
  }
  seen.effects = [];
  const pageName = app.USER.isTelephonyOnlyMode() ? 'phonecallhistory' : 'notifications';
  app.kivo.app.sendBroadcastMessage({ name: 'showPage', pageName });
  await settle();
  return look();
}

const presser = { generalise, press, goHome };
export type Presser = typeof presser;

overhear();
Object.assign(window, { presser });
