import { parseArgs } from 'node:util';
import type { Platform } from '../dev/page-server.ts';
import { allLegs, hangUp, legsOf } from '../dev/servers/company/calls/index.ts';
import type { CallServer } from '../dev/servers/company/company.ts';
import { pick } from '../dev/servers/company/random.ts';
import type { Bench } from '../tools/bench.ts';
import { buildScript } from '../tools/build.ts';
import { crawl } from '../tools/stress/crawl.ts';
import {
  ADDRESS,
  comesTrue,
  enter,
  faults,
  showPage,
  switchSoftphoneOn,
  until,
  withDesk,
  type Desk,
} from '../tools/stress/desk.ts';
import { wander } from '../tools/stress/wander.ts';
import { en } from '../www/lang/en.ts';

const { values } = parseArgs({
  args: process.argv.slice(2),
  allowPositionals: true,
  options: {
    record: { type: 'string', default: 'browser' },
    user: { type: 'string', default: 'full' },
    'call-server': { type: 'string', default: 'VORLUND_7710' },
    /** What goes on while everything is pressed. */
    during: { type: 'string', default: 'nothing' },
    'phone-only': { type: 'boolean', default: false },
    /** Presses whatever is there while calls come and go, in an order that belongs to this number. */
    'at-random': { type: 'string' },
    minutes: { type: 'string', default: '30' },
    /** Whether to print each press and its effect. */
    trace: { type: 'boolean', default: false },
  },
});

/** The longest time for the first sync, in ms. Not every user has both directories. */
const FIRST_SYNC = 30_000;
/** Presses that may seem to have no effect. */
const QUIET = [
  // Opens the extended settings only at the seventh tap.
  'div.about-text',
  // Returns to the empty field, which a press by a script has left focused anyway.
  'dialog "Update Credentials" > tap button OK',
  // Scrolls to the message that is being answered, which may already be visible.
  'FerrunChat > tap div.undefined',
  // The same for a file's message.
  'FerrunChat > tap button WAV voicenote',
  // In this dialog, the message is only shown.
  'dialog "Delete" > tap chat-item.undefined',
  'dialog "Delete" > tap span.sender',
  'dialog "Message info" > tap chat-item.undefined',
  'dialog "Message info" > tap span.sender',
];
/** Whether the app has started, whoever the user is. */
const IS_UP = 'Boolean(kivo.app.mainView) && MODEL.isStarted()';
const EXITS = [en.S.Logout, en.S.LogoutText, en.S.FactoryReset, en.S.QuitApp];

/** Signs in again if the page was reloaded, as a browser then asks for the password. */
async function comeBack({ page, ann }: Desk): Promise<void> {
  const isUp = () => page.evaluate(IS_UP);
  const password = page.getByLabel('Password', { exact: true });
  if (values.record === 'browser') await comesTrue(async () => (await isUp()) || password.isVisible());
  if (await password.isVisible()) {
    await password.fill(ann.password);
    await password.press('Enter');
  }
  await until(page, IS_UP);
}

/** By name, starts again what should go on while the app is used. */
const scenes: Record<string, (desk: Desk) => Promise<unknown> | void> = {
  async nothing({ page, servers: { company } }) {
    for (let leg; (leg = allLegs(company)[0]);) hangUp(company, leg);
    await page.evaluate('MEET_MODEL.getActiveMeet() && void MEET_MODEL.leaveMeet()');
  },
  async ringing(desk) {
    if (allLegs(desk.servers.company).length === 2) return;
    await scenes.nothing!(desk);
    // A press may have switched "Do not disturb" on.
    desk.servers.actions.changePerson({ person: 'ann', now: { statusId: 1 } });
    desk.servers.actions.call({ from: 'bob', to: 'ann' });
    await until(desk.page, 'CALLS.currentCalls.length');
  },
  async call(desk) {
    if (allLegs(desk.servers.company).length === 2) return;
    await scenes.ringing!(desk);
    desk.servers.actions.answer({ person: 'ann' });
    await desk.page.locator('.incall').first().waitFor({ state: 'attached' });
  },
  async meeting({ page }) {
    if (await page.evaluate('Boolean(MEET_MODEL.getActiveMeet())')) return;
    await showPage(page, 'notifications');
    // By an event, as a dialog may still lie over the button.
    await page.getByText('JOIN', { exact: true }).first().dispatchEvent('click');
    await until(page, 'Boolean(MEET_MODEL.getActiveMeet())');
  },
};

const CALLERS = ['bob', 'dev', 'elin'];

/** By chance, somebody calls Ann, her desk phone answers, or somebody hangs up. */
function callsComeAndGo({ servers: { actions, company }, ann }: Desk, next: () => number): void {
  const legs = legsOf(company, ann);
  const chance = next();
  const caller = CALLERS.find((login) => !legsOf(company, company.names.get(login)!).length);
  if (caller && chance < (legs.length ? 0.05 : 0.4)) {
    // A press may have switched "Do not disturb" on.
    actions.changePerson({ person: 'ann', now: { statusId: 1 } });
    actions.call({ from: caller, to: 'ann' });
  } else if (legs.length && chance > 0.95) hangUp(company, pick(next, legs));
  else if (legs.some(({ state }) => state === 'ringing') && chance > 0.9) actions.answer({ person: 'ann' });
}

/** On the desktop around the app: a button of the floater, of the window or of the tray. */
async function pressOutside({ page }: Desk, next: () => number): Promise<void> {
  const buttons = page.locator('#floater button, #close, #show').and(page.locator(':enabled:visible'));
  const count = await buttons.count();
  if (count) await buttons.nth(Math.floor(next() * count)).dispatchEvent('click');
}

const shorten = (effects: string[]) =>
  [...new Set([...effects.slice(0, 4), ...effects.slice(-2)])].join(' | ');

/** Presses each kind of thing that the app shows to one user on one platform. */
const bench: Bench = async () => {
  const { record, user, during } = values;
  await buildScript({ entry: 'tools/stress/presser/main.page.ts', file: 'presser.js' }, 'dist/dev/bench');
  return withDesk({ platform: record as Platform, shell: record !== 'browser' }, async (desk) => {
    const { page, servers, uncaught } = desk;
    const { actions, company } = servers;
    actions.setLicence({ person: 'ann', licence: user as 'full' });
    actions.setCompany({ callServer: values['call-server'] as CallServer });
    if (values['phone-only']) company.adminSettings = { enableDravixTelephonyOnlyMode: true };
    company.noAnswerAfter = 3_600_000;
    await page.addInitScript({ path: 'dist/dev/bench/presser.js' });
    page.on('console', (line) => {
      if (/(Type|Reference|Range)Error/.test(line.text())) uncaught.push(line.text());
    });
    page.on('popup', (popup) => void popup.close());
    await enter(desk);
    // Its requests would be taken for the effect of a press.
    await comesTrue(() => page.evaluate('Ferrun.isSyncDone() && CONTACTS.isSyncDone()'), FIRST_SYNC);
    await page.evaluate('SETTINGS.save()');
    // The first login opens a whole window, and only a reload makes it small.
    if (values['phone-only']) await page.reload();
    const names = [...company.people.values()].flatMap(({ firstName, lastName }) => [firstName, lastName]);
    let told = 0;
    const tell = (press: string, effects: string[] | undefined) => {
      if (!values.trace) return;
      while (told < uncaught.length) console.log(`uncaught: ${uncaught[told++]}`);
      console.log(`${press} => ${effects ? shorten(effects) : 'not there'}`);
    };
    const ready = `${IS_UP} && presser.generalise(${JSON.stringify(names)})`;
    const isReady = () => page.evaluate(ready);
    const seed = values['at-random'];
    if (seed !== undefined) {
      let pictures = 0;
      page.on(
        'pageerror',
        () => void page.screenshot({ path: `dist/dev/bench/${record}-${pictures++}.png` }),
      );
      if (record === 'browser') await switchSoftphoneOn(page);
      if (record === 'win10') await page.goto(`${ADDRESS}desktop.html`);
      const app = page.frame('MainWindow') ?? page;
      const presses = await wander({
        app,
        minutes: Number(values.minutes),
        seed: Number(seed),
        exits: EXITS,
        async restore(next) {
          if (app === page && !(await isReady().catch(() => false))) await comeBack(desk);
          await comesTrue(() => app.evaluate(ready));
          if (app !== page && next() < 0.1) await pressOutside(desk, next);
          callsComeAndGo(desk, next);
        },
        tell,
      });
      const name = `${record}${values['phone-only'] ? ', phone only' : ''}, ${presses} presses at random`;
      return [faults(`${name}: uncaught errors`, uncaught)];
    }
    const result = await crawl({
      page,
      minutes: Number(values.minutes),
      exits: EXITS,
      async restore() {
        // Usually it is still there, which takes only one question.
        if (!(await isReady().catch(() => false))) {
          await comeBack(desk);
          await isReady();
        }
        await scenes[during]!(desk);
      },
      tell,
    });
    const what = `${user} user, ${record}`;
    console.log(`${what}: ${result.presses} kinds of things pressed, ${result.leftOut.length} left out`);
    for (const each of result.leftOut) console.log(`left out: ${each}`);
    return [
      faults(
        `${what}: dead`,
        result.dead.filter((each) => !QUIET.some((known) => each.includes(known))),
      ),
      faults(`${what}: wrong texts`, result.texts),
      faults(`${what}: uncaught errors`, uncaught),
    ];
  });
};

export default bench;
