import { chromium, type Page } from 'playwright-core';
import { startCompany } from '../dev/servers/start.ts';
import { giveVoice, heard, openMicrophones, voiceArgs } from '../test/voice.ts';
import type { Bench } from '../tools/bench.ts';
import { buildPage } from '../tools/build.ts';
import { ensureChromium } from '../tools/chromium.ts';

const CALLS = 50;
const TALK_MS = 3000;

const until = (page: Page, question: string) => page.waitForFunction(question, null, { polling: 5 });
const udpSockets = () => process.getActiveResourcesInfo().filter((kind) => kind === 'UDPWrap').length;

/** From the login to the first word, what a call costs the server, and what many calls leave behind. */
const bench: Bench = async () => {
  await buildPage();
  const servers = await startCompany({ softphones: true });
  const browser = await chromium.launch({ executablePath: await ensureChromium(), args: voiceArgs });
  try {
    const page = await browser.newPage({ bypassCSP: true });
    // The compiler names functions with this, also in those that are sent to the page.
    await page.addInitScript('window.__name = (named) => named');
    await giveVoice(page, 'ann');
    await page.goto(`http://localhost:${servers.port}/`);
    await page.getByRole('button', { name: 'Accept' }).click();
    const registering = page.evaluate(timeToRegister);
    await page.getByLabel('Password').press('Enter');
    const registered = await registering;

    await page.evaluate(`PSP.makeCall('1000')`);
    await until(page, 'PSP.isAnsweredCall()');
    const answered = performance.now();
    while (!(await heard(page)).includes('ann') && performance.now() - answered < 10_000);
    const voice = performance.now() - answered;

    const before = process.cpuUsage();
    await page.waitForTimeout(TALK_MS);
    const { user, system } = process.cpuUsage(before);

    for (let call = 0; call < CALLS; call++) {
      if (call) await page.evaluate(`PSP.makeCall('1000')`);
      await until(page, 'PSP.isAnsweredCall()');
      await page.evaluate('Object.values(PSP.allCalls)[0].hangup()');
    }
    await page.waitForTimeout(1000);
    const left = (await openMicrophones(page)) + udpSockets() + servers.company.calls.size;
    if (left) throw new Error(`${left} tracks, sockets or calls are left after ${CALLS} calls`);
    return [
      { what: 'the softphone is registered after the login', took: registered, target: 200 },
      { what: 'voice after the answer, with the echo’s own 300 ms', took: voice, target: 1300 },
      { what: 'the server’s work for a second of one leg', took: (user + system) / TALK_MS, target: 42 },
    ];
  } finally {
    await browser.close();
    await servers.close();
  }
};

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
