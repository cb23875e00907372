import { chromium, type Page } from 'playwright-core';
import { deploymentOf } from '../dev/servers/company/company.ts';
import { startCompany, type Running } from '../dev/servers/start.ts';
import type { Bench } from '../tools/bench.ts';
import { buildPage, buildShell } from '../tools/build.ts';
import { ensureChromium, everyHostAt } from '../tools/chromium.ts';

const openChannel = `DAVAVA.getChannelList().then(([channel]) => DAVAVA.startChannel(channel))`;

/**
 * How often the regions are calculated and how often the shell is told, for many messages of which one changes
 * something.
 */
const burst = `(async () => {
  const { subView } = kivo.app.pages.topView();
  const areas = subView.getBlockedAreas();
  let worked = 0;
  subView.getBlockedAreas = () => (worked++, [...areas, { l: 0, t: 400, w: 50, h: 50 }]);
  shell.calls.length = 0;
  for (let sent = 0; sent < 300; sent++) kivo.app.sendBroadcastMessage({ name: 'nativeUiChange' });
  for (let frame = 0; frame < 5; frame++) await new Promise(requestAnimationFrame);
  return [worked, shell.calls.filter(({ name }) => /UiResponseMap|Transparent|pluginUi/.test(name)).length];
})()`;

/** How often a phone tells its shell about a channel's native view, and what is left of a hundred such views. */
const bench: Bench = async () => {
  await Promise.all([buildPage(), buildShell()]);
  const servers = await startCompany({ secure: true, platform: 'android', shell: true, channels: true });
  const args = everyHostAt(servers.port);
  const browser = await chromium.launch({ executablePath: await ensureChromium(), args });
  try {
    const page = await browser.newPage({ viewport: { width: 390, height: 844 }, bypassCSP: true });
    await logIn(page, servers);
    await page.evaluate(openChannel);
    await page.waitForFunction(`shell.hands.layers.takerAt(195, 500) === 'native'`);
    await page.waitForTimeout(1000);
    const [worked, told] = await page.evaluate<[number, number]>(burst);

    const before = await leftAfterClosing(page);
    for (let round = 0; round < 100; round++)
      await page.evaluate(`${openChannel}.then(DAVAVA.closeAllChannels)`);
    const left = (await leftAfterClosing(page)) - before;
    return [
      { what: '300 messages: the regions are worked out', took: worked, target: 1, unit: 'x' },
      { what: '300 messages: the shell is told', took: told, target: 1, unit: 'x' },
      { what: '100 channels closed: views and listeners left', took: left, target: 0, unit: 'x' },
    ];
  } finally {
    await browser.close();
    await servers.close();
  }
};

async function logIn(page: Page, { company }: Running): Promise<void> {
  await page.goto('https://uc.test/');
  await page.getByRole('button', { name: 'Accept' }).click();
  await page
    .getByLabel('Enter Authentication Key')
    .fill(deploymentOf(company, company.names.get('ann')!).code);
  await page.keyboard.press('Enter');
  await page.locator('.wt-ftue').press('Escape');
  await page.waitForFunction('DAVAVA.isSyncSuccess()');
}

async function leftAfterClosing(page: Page): Promise<number> {
  await page.evaluate('DAVAVA.closeAllChannels()');
  await page.waitForTimeout(1500);
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('HeapProfiler.collectGarbage');
  const { jsEventListeners } = await devtools.send('Memory.getDOMCounters');
  return jsEventListeners + (await page.locator('.native-ui, #native-davava iframe').count());
}

export default bench;
