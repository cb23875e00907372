import { chromium } from 'playwright-core';
import { startCompany } from '../dev/servers/start.ts';
import type { Bench } from '../tools/bench.ts';
import { buildPage } from '../tools/build.ts';
import { ensureChromium } from '../tools/chromium.ts';

const FLAPS = 1000;
const SAVED = 100;

/** A computer whose Wi-Fi changes between two floors, and the page of somebody with many saved locations. */
const bench: Bench = async () => {
  await buildPage();
  const servers = await startCompany({ emergencyLocation: true });
  const browser = await chromium.launch({ executablePath: await ensureChromium() });
  try {
    const { organisation: heldOrgId, secret } = servers.company.whereabouts;
    const config = { type: 'RedSky', params: { url: '/location/redsky', heldOrgId, secret, userId: 'ann' } };
    const page = await browser.newPage();
    await page.goto(`http://localhost:${servers.port}/legal/dynamic-e911`);
    for (const url of ['/start.js', '/libs/raybaum-location/raybaum-location.js'])
      await page.addScriptTag({ url });
    await page.addStyleTag({ url: '/app.css' });
    await page.evaluate(`
      const places = Array.from({ length: ${SAVED} }, (_, at) => [at, { locationName: 'Place ' + at, street: '1 Main St' }]);
      localStorage['RayBaum-Locations'] = JSON.stringify({ ann: Object.fromEntries(places) });
      const indicator = Object.assign(document.createElement('raybaum-indicator'), { config: ${JSON.stringify(config)} });
      indicator.addEventListener('onLocationChange', ({ detail }) => (window.place = detail?.locationName));
      document.body.replaceChildren(indicator);
    `);
    await page.waitForFunction(`window.place === 'Head office'`);

    const began = performance.now();
    for (let flap = 0; flap < FLAPS; flap++)
      servers.actions.moveComputer({ to: flap % 2 ? 'home' : 'third floor' });
    servers.actions.moveComputer({ to: 'second floor' });
    await page.waitForFunction(`window.place === 'Second floor'`, null, { polling: 5 });
    const flaps = performance.now() - began;

    const timed = (act: string) =>
      page.evaluate<number>(`(async () => {
        const began = performance.now();
        ${act};
        await new Promise((resolve) => setTimeout(resolve));
        void document.body.offsetHeight;
        return performance.now() - began;
      })()`);
    const opening = await timed(`document.body.append(document.createElement('raybaum-location'))`);
    await page.click('.raybaum-current button');
    const key = await timed(`document.execCommand('insertText', false, 'x')`);
    return [
      { what: `one of ${FLAPS} changes of the network`, took: flaps / FLAPS, target: 16 },
      { what: `the location page with ${SAVED} saved locations`, took: opening, target: 100 },
      { what: 'a key in the address form', took: key, target: 16 },
    ];
  } finally {
    await browser.close();
    await servers.close();
  }
};

export default bench;
