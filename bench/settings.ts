import type { Page } from 'playwright-core';
import { startCompany } from '../dev/servers/start.ts';
import type { Bench } from '../tools/bench.ts';
import { buildPage } from '../tools/build.ts';

/** The time from an action in the page to the frame in which the selector finds something. */
const timeTo = (page: Page, action: string, selector: string): Promise<number> =>
  page.evaluate(`(async () => {
    const start = performance.now();
    ${action};
    while (!document.querySelector(${JSON.stringify(selector)})) await new Promise(requestAnimationFrame);
    return performance.now() - start;
  })()`);

const tap = (label: string) =>
  `document.querySelector('[data-label="${label}"]').dispatchEvent(new Event('tap', { bubbles: true }))`;

/** The longest time without a frame while 15 MB are sent along with a report. */
const sendLargeReport = `(async () => {
  const file = 'film.mp4$' + btoa('x'.repeat(15 * 2 ** 20));
  let [isSent, longest, last] = [false, 0, await new Promise(requestAnimationFrame)];
  LOG.sendDiagnostics('Bench', 'A large file', undefined, [file]).finally(() => (isSent = true));
  while (!isSent) {
    const now = await new Promise(requestAnimationFrame);
    [longest, last] = [Math.max(longest, now - last), now];
  }
  return longest;
})()`;

const bench: Bench = async ({ openPage }) => {
  await buildPage();
  const servers = await startCompany({});
  const page = await openPage('www/start/browser.ts');
  try {
    await page.goto(`http://localhost:${servers.port}/`);
    await page.getByRole('button', { name: 'Accept' }).click();
    // The account is already filled in.
    await page.getByLabel('Enter Email or Login ID').press('Enter');
    await page.getByRole('dialog', { name: 'First Time User Walkthrough' }).press('Escape');
    const show = `kivo.app.sendBroadcastMessage({ name: 'showPage', pageName: 'settings' })`;
    const opening = await timeTo(page, show, '[data-label="Factory Reset"]');
    await timeTo(page, tap('Browser Notifications'), '[role=switch]');
    const switching = await timeTo(page, tap('Notify new Fax'), '[role=switch][aria-checked=false]');
    return [
      { what: 'the settings on the screen', took: opening, target: 100 },
      { what: 'a switch answers', took: switching, target: 16 },
      {
        what: 'the page held by 15 MB of attachments',
        took: await page.evaluate<number>(sendLargeReport),
        // In whole frames. The engine copies a joined text of 20 MB in one piece when it is first read.
        target: 150,
      },
    ];
  } finally {
    await page.close();
    await servers.close();
  }
};

export default bench;
