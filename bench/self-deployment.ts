import { chromium, type Page } from 'playwright-core';
import { startCompany } from '../dev/servers/start.ts';
import type { Bench } from '../tools/bench.ts';
import { buildPage } from '../tools/build.ts';
import { ensureChromium, everyHostAt } from '../tools/chromium.ts';

/** The time from the arrival of the links to the frame that shows their code. */
const timeToCode = `(async () => {
  performance.clearResourceTimings();
  kivo.app.sendBroadcastMessage({ name: 'showSubPage', view: 'selfDeployment' });
  while (!document.querySelector('.qr-code')) await new Promise(requestAnimationFrame);
  const links = performance.getEntriesByType('resource').find(({ name }) => name.includes('getLink'));
  return performance.now() - links.responseEnd;
})()`;

async function timeToRestart(page: Page): Promise<number> {
  await page.getByLabel('Enter Authentication Key').waitFor();
  const start = performance.now();
  const restarted = page.waitForEvent('framenavigated');
  await page.evaluate(`DEPLOYU.applyManualLogin('uc.test', 'ann', 'pw1')`);
  await restarted;
  return performance.now() - start;
}

const bench: Bench = async () => {
  await buildPage();
  const servers = await startCompany({ secure: true, platform: 'win10' });
  const args = everyHostAt(servers.port);
  const browser = await chromium.launch({ executablePath: await ensureChromium(), args });
  try {
    const page = await browser.newPage();
    await page.goto('https://uc.test/');
    await page.getByRole('button', { name: 'Accept' }).click();
    const restart = await timeToRestart(page);
    await page.getByRole('dialog', { name: 'First Time User Walkthrough' }).press('Escape');
    return [
      { what: 'from a typed login to the restart', took: restart, target: 2000 },
      { what: 'the QR code after the answer', took: await page.evaluate<number>(timeToCode), target: 100 },
    ];
  } finally {
    await browser.close();
    await servers.close();
  }
};

export default bench;
