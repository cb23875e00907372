import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { pick, randomRow } from '../dev/servers/company/random.ts';
import type { Bench } from '../tools/bench.ts';
import { faults, showPage, signIn, until, withDesk, type Desk } from '../tools/stress/desk.ts';
import { compiledBytes } from '../tools/stress/heap.ts';

const next = randomRow(2);
const CALLS = 200;
const FIRST = 20;
/**
 * How long to wait before measuring, in ms: notices, fades and the time limits of requests are then over, and
 * ended calls are forgotten.
 */
const REST = 65_000;

/** Counts the page's timers. Runs in the page before all other scripts. */
function countTimers(): void {
  const running = new Set<unknown>();
  const { setTimeout: once, setInterval: always, clearTimeout: clear } = window;
  const end = (id: number) => void (running.delete(id), clear(id));
  const counted = (id: number) => (running.add(id), id);
  Object.assign(window, {
    runningTimers: running,
    setTimeout(work: (...values: unknown[]) => void, ms?: number, ...values: unknown[]) {
      const id: number = counted(once(() => (running.delete(id), work(...values)), ms));
      return id;
    },
    setInterval: (work: () => void, ms?: number, ...values: unknown[]) =>
      counted(always(work, ms, ...values)),
    clearTimeout: end,
    clearInterval: end,
  });
}

async function openCloudChat(page: Page, login: string, name: string): Promise<void> {
  await page.evaluate(`Ferrun.startChatFromBackground('${login}@uc.test')`);
  await page.locator('ferrun-chat').getByRole('heading', { name }).first().waitFor();
}

const inKB = (bytes: number) => Math.round(bytes / 1000);

/**
 * What the page holds in memory. Measured always on the same page, when nothing is going on, and after a garbage
 * collection.
 */
async function holdings(page: Page) {
  // The open conversation keeps all its messages until another one is opened.
  await openCloudChat(page, 'carla', 'Carla');
  await until(page, 'kivo.app.userInputEnabled');
  await showPage(page, 'notifications');
  await pause(REST);
  const devtools = await page.context().newCDPSession(page);
  // Twice: what the first collection frees in the page, only the second frees in the browser.
  for (let times = 0; times < 2; times++) await devtools.send('HeapProfiler.collectGarbage');
  const { jsEventListeners: listeners, nodes: elements } = await devtools.send('Memory.getDOMCounters');
  const { usedSize } = await devtools.send('Runtime.getHeapUsage');
  // Without compiled code: the engine compiles frequent functions for hours, which says nothing about the app.
  const compiled = await compiledBytes(devtools);
  await devtools.detach();
  const timers = await page.evaluate<number>('runningTimers.size');
  return {
    'kB of heap': inKB(usedSize),
    'kB of heap without code': inKB(usedSize - compiled),
    listeners,
    timers,
    elements,
  };
}

/** In turn, a missed call, one answered at the desk, one answered on the softphone, and one made with it. */
async function call({ page, servers: { actions } }: Desk, number: number): Promise<void> {
  const kind = number % 4;
  if (kind === 3) await page.evaluate(`void PSP.makeCall('1000')`);
  else actions.call({ from: 'bob', to: 'ann' });
  await until(page, 'CALLS.getPspCallCount() === 1');
  if (kind === 1) actions.answer({ person: 'ann' });
  if (kind === 2) await page.evaluate('void CALLS.currentPspCalls[0].pspCall.answer()');
  if (kind) await page.locator('.incall').waitFor();
  if (kind >= 2) await until(page, 'PSP.isAnsweredCall()');
  actions.hangUp({ person: kind === 3 ? 'ann' : 'bob' });
  await until(page, '!CALLS.currentCalls.length');
}

/** Ten messages, in both chats and in a stream, in both directions. */
async function chat({ page, servers: { actions } }: Desk, number: number): Promise<void> {
  const text = `Number ${number}: ${pick(next, ['fine by me', 'see https://uc.test/plan', 'thanks 🎉'])}`;
  actions.write({ from: 'bob', to: 'ann', text, count: 3 });
  for (const where of ['ann', 'ann', 'ann', 'Operations', 'Operations'])
    actions.converse({ from: 'bob', where, deed: 'write', what: text });
  actions.converse({ from: 'ann', where: 'bob', deed: 'write', what: text });
  const conversation = `CHATMODEL.findConversationByParticipants(['bob@uc.test'], false)`;
  await until(page, conversation);
  await page.evaluate(`${conversation}.then(({ id }) => CHATMODEL.sendChatMessage(id, null, '${text}'))`);
}

const tour: ((page: Page) => Promise<unknown>)[] = [
  ...['phonecallhistory', 'contacts', 'settings', 'notifications', 'ringgroup', 'quillo'].map(
    (name) => (page: Page) => showPage(page, name),
  ),
  (page) => openCloudChat(page, 'bob', 'Bob'),
  async (page) => {
    await page.evaluate(`CHATMODEL.startChatFromBackground('bob@uc.test')`);
    await page.locator('.message-row').first().waitFor();
  },
];

async function work(desk: Desk, from: number, to: number): Promise<void> {
  const { page } = desk;
  for (let number = from; number < to; number++) {
    await call(desk, number);
    for (let change = Math.floor(number * 2.5); change < Math.floor((number + 1) * 2.5); change++) {
      await until(page, 'kivo.app.userInputEnabled');
      await tour[change % tour.length]!(page);
    }
    await chat(desk, number);
  }
}

/**
 * 200 calls, 2,000 messages and 500 changes of page without a reload. Compares the memory at the end with that
 * after the first tenth.
 */
const bench: Bench = () =>
  withDesk({ people: 300 }, async (desk) => {
    const { page, uncaught } = desk;
    await page.addInitScript(countTimers);
    await signIn(desk);
    await work(desk, 0, FIRST);
    const morning = await holdings(page);
    await work(desk, FIRST, CALLS);
    const evening = await holdings(page);
    return [
      ...(Object.keys(morning) as (keyof typeof morning)[]).map((held) => ({
        what: `a long day: from ${morning[held]} ${held} to ${evening[held]}`,
        took: (evening[held] / morning[held] - 1) * 100,
        target: 10,
        unit: '%',
      })),
      faults('a long day: uncaught errors', uncaught),
    ];
  });

export default bench;
