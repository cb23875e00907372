import type { Running } from '../dev/servers/start.ts';
import type { Page } from 'playwright-core';
import { heard, openMicrophones } from '../test/voice.ts';
import { withApp } from '../tools/bench-app.ts';
import type { Bench } from '../tools/bench.ts';

const CALLS = 50;
const TALK_MS = 3000;
const OUTAGE_MS = 8000;

const until = (page: Page, question: string) => page.waitForFunction(question, null, { polling: 5 });
/** Repeated, as the first login's configuration restarts the softphone as soon as it has no call. */
const callEcho = (page: Page) => until(page, `PSP.isPSPReady() && (PSP.makeCall('1000'), true)`);
const udpSockets = () => process.getActiveResourcesInfo().filter((kind) => kind === 'UDPWrap').length;

/** How long this process, which is the server, works in a second of a call, in ms. */
async function workFor(duration: number, page: Page): Promise<number> {
  const before = process.cpuUsage();
  await page.waitForTimeout(duration);
  const { user, system } = process.cpuUsage(before);
  return (user + system) / duration;
}

/** From the login to the first word, what a call costs the server, and what many calls leave behind. */
const bench: Bench = () =>
  withApp(async (page, servers) => {
    const registering = page.evaluate(timeToRegister);
    await page.getByLabel('Password').press('Enter');
    const registered = await registering;

    await callEcho(page);
    await until(page, 'PSP.isAnsweredCall()');
    const answered = performance.now();
    while (!(await heard(page)).includes('ann') && performance.now() - answered < 10_000);
    const voice = performance.now() - answered;

    let work = 0;
    for (let call = 0; call < CALLS; call++) {
      if (call) await callEcho(page);
      await until(page, 'PSP.isAnsweredCall()');
      // In the last call, when the engine has compiled the code that runs for each frame.
      if (call === CALLS - 1) work = await workFor(TALK_MS, page);
      await page.evaluate('Object.values(PSP.allCalls)[0].hangup()');
    }
    await page.waitForTimeout(1000);
    const left = (await openMicrophones(page)) + udpSockets() + servers.company.calls.size;
    if (left) throw new Error(`${left} tracks, sockets or calls are left after ${CALLS} calls`);
    const reachable = await timeReachability(page, servers);
    return [
      ...reachable,
      { what: 'the softphone is registered after the login', took: registered, target: 200 },
      { what: 'voice after the answer, with the echo’s own 300 ms', took: voice, target: 1300 },
      { what: 'the server’s work for a second of one leg', took: work, target: 100 },
    ];
  });

/** How long until the softphone can be reached, and until it is back after an outage of the network or the server. */
async function timeReachability(page: Page, servers: Running) {
  const time = async (cause: () => unknown, effect: string) => {
    const start = performance.now();
    await cause();
    await until(page, effect);
    return performance.now() - start;
  };
  await page.evaluate('kivo.playSound = () => void (window.rings = true)');
  const ring = await time(() => servers.actions.call({ from: 'bob', to: 'ann' }), 'window.rings');
  const comeBack = async (cause?: string) => {
    await servers.stop();
    await page.waitForTimeout(OUTAGE_MS);
    await servers.listen();
    return time(() => cause && page.evaluate(cause), 'PSP.isPSPReady()');
  };
  return [
    { what: 'from a colleague’s dial to the ringtone', took: ring, target: 1000 },
    {
      what: 'ready after the network’s return',
      took: await comeBack(`dispatchEvent(new Event('online'))`),
      target: 5000,
    },
    { what: 'ready after the server’s return', took: await comeBack(), target: 30_000 },
  ];
}

/** Runs in the page. */
function timeToRegister(): Promise<number> {
  const { PSP, addAppMessageListener } =
    globalThis as unknown as typeof import('../www/app/globals.ts').globals;
  return new Promise((resolve) => {
    let start = 0;
    addAppMessageListener(({ name }) => {
      if (name !== 'psp') return;
      if (PSP.isBusy()) start ||= performance.now();
      if (PSP.isPSPReady()) resolve(performance.now() - start);
    });
  });
}

export default bench;
