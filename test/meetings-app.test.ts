import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { useBrowser } from './browser.ts';
import { useCompany } from './company.ts';
import { press, signInAsCarla, skipTour } from './visit.ts';

const company = useCompany({ chat: 'cloud' });
const browser = useBrowser(company.browserArgs);

/**
 * The tab that the app opens. On a slow machine the code may come too late to open one directly, and the app asks
 * first.
 */
async function launched(page: Page, launch: () => Promise<unknown>): Promise<Page> {
  const opening = page.context().waitForEvent('page');
  await launch();
  const open = page.getByRole('dialog').getByRole('button', { name: 'Open' });
  await expect.poll(async () => page.context().pages().length > 1 || open.isVisible()).toBe(true);
  if (await open.isVisible()) await press(open);
  return opening;
}

test('the meetings app knows who has launched it, and for what', async () => {
  const page = await browser.newPage();
  await page.goto(company.address);
  await signInAsCarla(page);
  await skipTour(page);

  const home = await launched(page, () => press(page.getByRole('menuitem', { name: 'Meetings' })));
  await home.getByRole('heading', { name: 'Hello, Carla Mendes' }).waitFor();
  await home.getByText('Here are your meetings.').waitFor();
  // A code can be used only once.
  await home.reload();
  await home.getByRole('alert').waitFor();
  await home.close();

  const start = (request: object) => page.evaluate(`MEETAPP_MODEL.startMeet(${JSON.stringify(request)})`);
  const bob = company.servers.company.names.get('bob')!;
  const request = { type: 'adhoc', participantsGuid: bob.guid, participantsEmail: 'a+b@x.test' };
  const meeting = await launched(page, () => start(request));
  await meeting.getByText(`You want to meet now with Bob ${bob.lastName}, a+b@x.test.`).waitFor();
  await meeting.close();

  // Safari refuses every tab that comes only after a server's answer.
  await page.evaluate('void (window.open = () => null)');
  const joining = await launched(page, async () => {
    await start({ joinLink: 'join/4711#stage' });
    await page.getByRole('dialog').getByRole('button', { name: 'Open' }).waitFor();
  });
  await joining.getByRole('heading', { name: 'Hello, Carla Mendes' }).waitFor();
  await joining.getByText('You want to join join/4711.').waitFor();
});

test('the meetings app opens also while the user’s token is being renewed', async () => {
  const page = await browser.newPage();
  await page.goto(company.address);
  await signInAsCarla(page);
  await skipTour(page);
  const at = 'authentication POST /token';
  const before = company.servers.arrivals.of(at).length;
  // The old token is invalid, and the new one hasn't arrived.
  const release = company.servers.troubles.make({ at, hold: true, after: true });
  await page.evaluate('void WZAUTHMODEL.refreshWzAuthToken(true)');
  await expect.poll(() => company.servers.arrivals.of(at).length).toBe(before + 1);
  const home = await launched(page, async () => {
    await page.evaluate(`MEETAPP_MODEL.startMeet({ type: 'home' })`);
    await expect
      .poll(() => company.servers.arrivals.of('authentication POST /authorize').length)
      .toBeGreaterThan(0);
    release();
  });
  await home.getByRole('heading', { name: 'Hello, Carla Mendes' }).waitFor();
});
