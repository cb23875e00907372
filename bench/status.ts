/*
 * Measures three waits in the running app: for the user's own pop-up, for the status editor and
 * for a chosen photo. The account is filled first, then the password field is submitted and the
 * clicks follow in the order a user would make them. Clicks are timed inside the page, from the
 * pointer event to the frame in which a selector matches. The photo is timed across two processes,
 * from the file being handed over to the page reporting it ready.
 */
import type { Locator } from 'playwright-core';
import { accountOf } from '../dev/servers/company/account.ts';
import type { Company } from '../dev/servers/company/company.ts';
import { withApp } from '../tools/bench-app.ts';
import type { Bench } from '../tools/bench.ts';

/** The user's own block and the editor with 30 statuses and 20 numbers, and a photo from a phone's camera. */
const bench: Bench = () =>
  withApp(async (page, { company }) => {
    crowdAccount(company);
    await page.getByLabel('Password').press('Enter');
    await page.locator('.wt-ftue').press('Escape');
    const button = (name: string) => page.getByRole('button', { name, exact: true });
    const availability = page.getByRole('combobox', { name: 'Availability' });

    /** The time from releasing the mouse until the selector finds something. */
    async function timeClick(target: Locator, selector: string): Promise<number> {
      await page.waitForFunction('kivo.app.userInputEnabled');
      // The evaluation is sent before the click, so that its listener is waiting when the mouse is
      // released. The other way round, it could wait for an event that has passed.
      const [took] = await Promise.all([page.evaluate(timeUntil, selector), target.click()]);
      return took;
    }

    const popup = await timeClick(button('Ann Reed'), '[role=dialog][aria-label="Ann Reed"]');
    await availability.click();
    await button('Manage Status').click();
    const editor = await timeClick(
      page.getByRole('option', { name: 'Status 7' }),
      '.status-editor [role=combobox]',
    );

    const buffer = Buffer.from(await page.evaluate(makePhoto), 'base64');
    // Neither promise is awaited here: the chooser must be expected before the page opens it, and
    // `ready` settles only after a file has been given.
    const chooser = page.waitForEvent('filechooser');
    const ready = page.evaluate('PHOTO.select().then(() => Date.now())');
    await (await chooser).setFiles({ name: 'me.jpg', mimeType: 'image/jpeg', buffer });
    // Both ends use Date.now(), as performance.now() counts from a different origin in each
    // process.
    const chosen = Date.now();
    return [
      { what: 'the user’s pop-up with 30 statuses', took: popup, target: 100 },
      { what: 'the status editor with 20 numbers', took: editor, target: 100 },
      { what: 'a photo of 12 megapixels is ready', took: Number(await ready) - chosen, target: 1000 },
    ];
  });

function crowdAccount(company: Company): void {
  const { statuses, destinations } = accountOf(company, company.names.get('ann')!);
  // With 3 statuses at first, this adds Status 3 to Status 29 with the ids 903 to 929. The search
  // for "Status 7" matches parts of names, so it would become ambiguous from 71 statuses on.
  for (let at = statuses.length; at < 30; at++)
    statuses.push({ ...statuses[0]!, id: 900 + at, name: `Status ${at}` });
  for (let at = destinations.length; at < 20; at++)
    destinations.push({ id: 900 + at, label: `Phone ${at}`, number: `+493055500${at}`, type: 'Other' });
}

/** The time until the selector finds something. Runs in the page. */
async function timeUntil(selector: string): Promise<number> {
  const { timeStamp } = await new Promise<Event>((resolve) =>
    addEventListener('pointerup', resolve, { once: true, capture: true }),
  );
  // Looks once at once and then before each frame, so the result is exact to about a frame.
  while (!document.querySelector(selector)) await new Promise(requestAnimationFrame);
  return performance.now() - timeStamp;
}

/** A large photo. Runs in the page. */
function makePhoto(): string {
  const canvas = Object.assign(document.createElement('canvas'), { width: 4000, height: 3000 });
  const context = canvas.getContext('2d')!;
  for (let at = 0; at < 20_000; at++) {
    context.fillStyle = `hsl(${at % 360} 60% 50%)`;
    // The steps share no factor with the sides, which spreads the squares over the whole picture:
    // number 21 lies at 4137 % 4000 = 137 and 2751.
    context.fillRect((at * 197) % 4000, (at * 131) % 3000, 40, 40);
  }
  return canvas.toDataURL('image/jpeg').split(',')[1]!;
}

export default bench;
