import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { accountOf } from '../../dev/servers/company/account.ts';
import type { Trouble } from '../../dev/servers/front/trouble.ts';
import { phoneScreen } from '../../test/visit.ts';
import { enter, switchSoftphoneOn, withDesk, type Desk } from './desk.ts';

// Plays a start for each of its requests, in which that one alone fails for half a minute, and prints what the app then
// says, and what it shows and knows three minutes later that a clean start doesn't. With `--page` a proxy answers with a
// page of its own, and with `--again` the device has been used before. Names choose some of the requests:
// `npx tsx tools/stress/one-failure.ts [--cut | --silent | --page] [--again] [--android | --win10] [getStatuses …]`

const FAILS = 30_000;
const LATER = 180_000;
/** In ms: what a page shows only for so long is no lasting lack. */
const PAGE_TIME = 20_000;
/** In ms: how far the page's clock goes at a time. The servers answer in between. */
const STEP = 2000;
/** In ms of real time: for so long they get the chance. */
const MOMENT = 30;

const words = process.argv.slice(2);
const has = (option: string) => words.includes(`--${option}`);
const wanted = words.filter((word) => !word.startsWith('--'));
const platform = (['android', 'win10'] as const).find(has);
const failure: Trouble = has('cut')
  ? { cut: true }
  : has('silent')
    ? { silent: true }
    : has('page')
      ? {
          answer: { headers: { 'Content-Type': 'text/html' }, body: '<!DOCTYPE html><title>Sign in</title>' },
        }
      : { answer: { status: 500 } };

const knowledge = `{
  settings, account: USER.account, destinations: USER.destinations, calls: CALL_LOGS.getAllCallLogs().length,
  dialled: DIALER.quickTransformNumber('+441632960000'), prefixes: DIALER.getPeerPrefixes(false, true),
  statuses: STATUS.getStatuses(), status: STATUS.getCurrentStatus(), shortcuts: SHORTCUTS.getShortcutsList(),
  channels: DAVAVA.isEnabled(), meets: MEET_MODEL.getNumberOfMeets(), isLinked: WSP.isLoggedIn(),
  hasDirectory: CONTACTS.isSyncDone(), hasStarted: MODEL.isLateStartFinished(), hasCloud: Ferrun.isSyncDone(),
  canCall: PSP.hasValidConfiguration(), isRegistered: PSP.isPSPReady(), getsPushes: Ferrun.isSubscribedToPush(),
}`;
const pages =
  'notifications phonecallhistory phonevoicemail contacts quillo manageStatus schedules locations ringgroup settings';

/** Each thing that the app shows or knows, with its value. */
type State = Record<string, string>;

function flatten(value: unknown, path: string, into: State): void {
  if (Object(value) !== value) into[path] = String(value);
  else for (const [name, member] of Object.entries(value as object)) flatten(member, `${path}.${name}`, into);
}

async function letPass(page: Page, ms: number): Promise<void> {
  for (let left = ms; left > 0; left -= STEP) {
    await page.clock.runFor(STEP);
    await pause(MOMENT);
  }
}

async function stateOf(page: Page): Promise<State> {
  const state: State = {};
  flatten(JSON.parse(await page.evaluate<string>(`JSON.stringify(${knowledge})`)), 'known', state);
  for (const pageName of pages.split(' ')) {
    await page.evaluate(`kivo.app.sendBroadcastMessage({ name: 'showPage', pageName: '${pageName}' })`);
    await letPass(page, PAGE_TIME);
    // Without what is only read out: that is the latest news of whichever kind.
    const text = await page.evaluate<string>(
      `document.querySelectorAll('.spoken').forEach((each) => (each.hidden = true)); document.body.innerText`,
    );
    for (const line of new Set(text.split('\n').map((each) => `"${each.trim().replace(/\d+/g, '0')}"`)))
      state[line] = `${state[line] ?? 'on'} ${pageName}`;
  }
  return state;
}

/** Logs in. If that fails, the trouble ends, and the user tries again. */
async function logIn(desk: Desk, isAgain: boolean, endTrouble?: () => void): Promise<string> {
  const { page, ann } = desk;
  const again = async () => {
    await page.reload();
    if (!platform) await page.getByLabel('Password').fill(ann.password);
    if (!platform) await page.keyboard.press('Enter');
    await page.locator('.maindiv').first().waitFor();
  };
  let isIn = false;
  const entered = (isAgain ? again() : enter(desk)).then(() => (isIn = true));
  entered.catch(() => {});
  for (let passed = 0; !isIn && passed < 2 * FAILS; passed += 1000) {
    await pause(300);
    // The page itself comes first.
    if (passed > 8000) await page.clock.runFor(1000);
  }
  const said = isIn ? '' : await page.evaluate<string>('document.body.innerText');
  if (!isIn) endTrouble?.();
  // The first closes the dialog that has told of the failure.
  for (let press = 0; !isIn && press < 2; press++) await page.keyboard.press('Enter').then(() => pause(1000));
  await entered;
  return said.replace(/\s+/g, ' ');
}

/** Starts the app in a browser of its own, and gives its state and the requests of the start. */
async function play(desk: Desk, trouble?: Trouble) {
  const { arrivals, troubles, company } = desk.servers;
  // The device before was closed without releasing its softphone's line.
  accountOf(company, desk.ann).claims.clear();
  const context = await desk.page
    .context()
    .browser()!
    .newContext(platform === 'android' ? phoneScreen : { viewport: desk.page.viewportSize() });
  try {
    const page = await context.newPage();
    page.setDefaultTimeout(2 * FAILS);
    await page.clock.install();
    const visit = { ...desk, page };
    if (has('again')) {
      await logIn(visit, false);
      if (!platform) await switchSoftphoneOn(page);
      await letPass(page, FAILS);
      await page.evaluate('SETTINGS.save()');
    }
    const before = arrivals.all.at(-1)?.number ?? 0;
    const end = trouble && troubles.make(trouble);
    const said = await logIn(visit, has('again'), end);
    await letPass(page, FAILS);
    end?.();
    await letPass(page, LATER);
    const requests = arrivals.all.filter(({ number }) => number > before).map(({ name }) => name);
    return { said, requests: [...new Set(requests)], state: await stateOf(page) };
  } finally {
    troubles.end();
    await context.close();
  }
}

const differences = (one: State, other: State): string[] =>
  Object.keys({ ...one, ...other }).filter((what) => one[what] !== other[what]);

await withDesk({ selfDeployment: 'everybody', ...(platform && { platform, shell: true }) }, async (desk) => {
  // The first start reads what is new. What differs between the other clean ones is chance, or the company's own life.
  await play(desk);
  const chance = new Set<string>();
  let clean = await play(desk);
  const compare = (state: State) => differences(clean.state, state).filter((each) => !chance.has(each));
  const names = clean.requests.filter((name) => !wanted.length || wanted.some((word) => name.includes(word)));
  console.log(`A clean start asks for: ${clean.requests.toSorted().join(', ')}`);
  for (const at of names.sort()) {
    console.log(`\n${at}`);
    try {
      const { said, state } = await play(desk, { at, ...failure });
      if (said) console.log(`  no start at first: ${said}`);
      if (compare(state).length > 0) {
        const before = clean;
        clean = await play(desk);
        for (const what of compare(before.state)) chance.add(what);
      }
      for (const what of compare(state)) console.log(`  ${what}: ${clean.state[what]} -> ${state[what]}`);
    } catch (error) {
      console.log(`  no start: ${error}`);
    }
  }
});
