import { setTimeout as pause } from 'node:timers/promises';
import { pick, randomRow } from '../dev/servers/company/random.ts';
import type { Bench } from '../tools/bench.ts';
import { differences, type Written } from '../tools/stress/compare.ts';
import { comesTrue, faults, signIn, withDesk, type App, type Desk } from '../tools/stress/desk.ts';

declare const app: App;

const CUTS = 100;
const SEED = 3;
/** How long to wait after an outage, in ms. The app asks up to 23 s later, so that not all clients come at once. */
const CALM = 90_000;

type Next = () => number;
const upTo = (next: Next, ms: number) => pause(next() * ms);

const sessionOf = ({ servers, ann }: Desk) =>
  [...servers.company.sessions].find(({ person }) => person === ann);

/** The ways in which a connection ends. Each answers whether there was one to cut. */
const cuts: ((desk: Desk, next: Next) => Promise<boolean>)[] = [
  /** The live session is dead for a while before anybody notices. */
  async (desk, next) => {
    const link = sessionOf(desk)?.link;
    if (!link) return false;
    link.send = () => {};
    await upTo(next, 600);
    link.close();
    return true;
  },
  /** The same for the cloud's channel, which keeps nothing for later. */
  async ({ servers }, next) => {
    const { publisher } = servers.company.cloud;
    if (
      servers.arrivals.all.findLast(({ name }) => /^mqtt (dis)?connect/.test(name))?.name ===
      'mqtt disconnect'
    )
      return false;
    publisher.toDrop = Infinity;
    await upTo(next, 600);
    publisher.toDrop = 0;
    publisher.cut();
    return true;
  },
  async ({ page, servers }) => {
    if (!(await page.evaluate('PSP.isPSPReady()'))) return false;
    servers.actions.cutSoftphones();
    return true;
  },
  /** All connections at once, with the requests that are under way. */
  async ({ servers }, next) => {
    await servers.stop();
    await upTo(next, 800);
    await servers.listen();
    return true;
  },
];

async function storm(desk: Desk): Promise<void> {
  const next = randomRow(SEED);
  for (let made = 0; made < CUTS;) {
    if (!(await pick(next, cuts)(desk, next))) continue;
    made++;
    // Left alone, the app would soon wait for minutes between its attempts, and there would be nothing to cut.
    await desk.page.evaluate(`dispatchEvent(new Event('online'))`);
    await upTo(next, 1600);
  }
}

const colleagues = ['bob', 'carla', 'dev', 'elin', 'farid'];

/**
 * What people do in the meantime. The company refuses what isn't possible at the moment, such as a text to
 * somebody without a link.
 */
function doings({ page, servers: { actions, company } }: Desk, next: Next, written: Written) {
  let count = 0;
  const text = () => `Weather ${++count}`;
  return [
    () => {
      const message = text();
      actions.write({ from: pick(next, ['bob', 'bob', 'carla']), to: 'ann', text: message });
      written.toAnn.push(message);
    },
    async () => {
      const message = text();
      await page.evaluate(async (said) => {
        const { id } = await app.CHATMODEL.startChat(['bob@uc.test']);
        await app.CHATMODEL.sendChatMessage(Number(id), null, said);
      }, message);
      written.byAnn.push(message);
    },
    () =>
      actions.converse({
        from: 'bob',
        where: pick(next, ['ann', 'ann', 'Operations']),
        deed: 'write',
        what: text(),
      }),
    () => actions.converse({ from: pick(next, colleagues), where: 'ann', deed: 'write', what: text() }),
    // Ann reads on another device.
    () => actions.converse({ from: 'ann', where: pick(next, [...colleagues, 'Operations']), deed: 'read' }),
    async () => {
      const message = text();
      // In a single task, as a call may remove the field at any moment.
      const isTaken = await page.evaluate((said) => {
        const field = document.querySelector<HTMLElement>('ferrun-chat [contenteditable]');
        field?.focus();
        if (!field || document.activeElement !== field)
          return app.Ferrun.startChatFromBackground('bob@uc.test');
        document.execCommand('selectAll');
        document.execCommand('insertText', false, said);
        for (const type of ['keydown', 'keyup'])
          field.dispatchEvent(new KeyboardEvent(type, { key: 'Enter' }));
        return !field.textContent;
      }, message);
      if (isTaken) written.byAnnOnCloud.push(message);
    },
    () =>
      actions.changePerson({ person: pick(next, colleagues), now: { away: next() < 0.3, message: text() } }),
    () => {
      if (!company.calls.size) return actions.call({ from: 'dev', to: 'ann' });
      const chance = next();
      if (chance < 0.2) return actions.answer({ person: 'ann' });
      if (chance < 0.4) return page.evaluate('void CALLS.currentPspCalls[0]?.pspCall.answer()');
      return actions.hangUp({ person: 'dev' });
    },
  ];
}

/**
 * Cuts connections at random moments while calls, chats and presence go on. In the end, the app must have
 * everything as the servers have it.
 */
const bench: Bench = () =>
  withDesk({}, async (desk) => {
    const { page, servers, uncaught } = desk;
    const written: Written = { toAnn: [], byAnn: [], byAnnOnCloud: [] };
    await signIn(desk);
    await page.evaluate(`Ferrun.startChatFromBackground('bob@uc.test')`);
    await page.locator('ferrun-chat').getByRole('textbox').waitFor();
    const next = randomRow(SEED + 1);
    const all = doings(desk, next, written);
    let isOver = false;
    const over = storm(desk).finally(() => (isOver = true));
    while (!isOver) {
      const done = (async () => pick(next, all)())().catch(() => {});
      await Promise.race([done, pause(500)]);
      await upTo(next, 200);
    }
    await over;
    if (servers.company.calls.size) servers.actions.hangUp({ person: 'dev' });

    const calm = performance.now();
    let found: string[] = [];
    await comesTrue(async () => {
      // Each comparison asks for the calls. Three seconds later, the app looks for those that the server lists late.
      await pause(5000);
      found = await differences(desk, written).catch((error: Error) => [error.message]);
      return !found.length;
    }, CALM);
    const counts = Object.entries(written).map(([kind, texts]) => `${texts.length} ${kind}`);
    console.log(`${CUTS} cuts: texts written meanwhile: ${counts.join(', ')}`);
    if (Object.values(written).some((texts) => !texts.length)) found.push('not everybody got to write');
    return [
      faults(`${CUTS} cuts: differences from the servers`, found),
      faults(`${CUTS} cuts: uncaught errors`, uncaught),
      {
        what: `${CUTS} cuts: until all is as the servers have it`,
        took: performance.now() - calm,
        target: CALM,
      },
    ];
  });

export default bench;
