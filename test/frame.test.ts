import { logIn, openAs } from './visit.ts';
import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { globals } from '../www/app/globals.ts';
import { useBrowser } from './browser.ts';
import { useCompany } from './company.ts';

const company = useCompany();
const browser = useBrowser(company.browserArgs);
let page: Page;

const button = (name: string) => page.getByRole('button', { name });
const menu = (name: string) => page.getByRole('menuitem', { name });
const title = (name: string) => page.getByRole('heading', { name, exact: true });

/** Opens the pages of two people, as a list of contacts does. */
async function openPeople(): Promise<void> {
  await page.evaluate(() => {
    const app = globalThis as unknown as typeof globals;
    type Screen = (view: Parameters<typeof app.stdHeader>[0], init: { title: string }) => void;
    const viewperson: Screen = (view, init) => void app.stdHeader(view, init);
    Object.assign(globalThis, { viewperson });
    for (const name of ['Bob Hale', 'Carla Mendes']) {
      const person = { view: 'person' as 'statuses', msg: { title: name } as object };
      app.kivo.app.sendBroadcastMessage({ name: 'showSubPage', ...person });
    }
  });
  await title('Carla Mendes').waitFor();
  // The page has arrived when it covers the other one.
  await title('Bob Hale').waitFor({ state: 'hidden' });
}

beforeEach(async () => {
  page = await openAs(company, browser, 'ann', { viewport: { width: 800, height: 700 } });
});
afterEach(() => company.servers.troubles.end());

test('the menu leads to the pages, and each way back leads back', async () => {
  // This also works if the page's store has no room left.
  await page.evaluate(
    `Storage.prototype.setItem = () => { throw new DOMException('', 'QuotaExceededError'); }`,
  );
  await menu('Contacts').click();
  await title('Contacts').waitFor();
  expect(await menu('Contacts').getAttribute('aria-current')).toBe('page');

  await openPeople();
  // Presses the browser's back button at once: a page that appears a moment later isn't meant.
  const pagesLeft = page.evaluate(`new Promise((resolve) => {
    addEventListener('popstate', () => resolve(kivo.app.pages.subPageCount()), { once: true });
    history.back();
  })`);
  expect(await pagesLeft).toBe(1);
  await title('Carla Mendes').waitFor({ state: 'hidden' });
  await page.keyboard.press('Escape');
  await title('Bob Hale').waitFor({ state: 'hidden' });

  await openPeople();
  await button('Back').click();
  await title('Carla Mendes').waitFor({ state: 'hidden' });
  await page.keyboard.press('Escape');
  await title('Bob Hale').waitFor({ state: 'hidden' });
  expect(await title('Contacts').isVisible()).toBe(true);
});

test('the browser’s back button stays in the app, also after a restart', async () => {
  const other = `${company.address}resources/html/licence.html`;
  const visit = await openAs(company, browser, 'bob', { prepare: (tab) => tab.goto(other) });
  const back = () =>
    visit.evaluate(async () => {
      const isBack = new Promise((resolve) =>
        addEventListener('popstate', ({ state }) => state && resolve(true)),
      );
      history.back();
      return isBack;
    });
  expect(await back()).toBe(true);
  const entries = await visit.evaluate('history.length');
  await visit.reload();
  await visit.getByLabel('Enter Email or Login ID').waitFor();
  expect(await visit.evaluate('history.length')).toBe(entries);
  await logIn(visit, 'bob');
  await visit.getByRole('button', { name: 'Bob Hale' }).first().waitFor();
  expect(await back()).toBe(true);
});

test('a window dragged wider shows list and page side by side, then the menu’s texts', async () => {
  await menu('Contacts').click();
  await title('Contacts').waitFor();
  await openPeople();
  expect(await title('Contacts').isVisible()).toBe(false);
  const width = (selector: string) => page.locator(selector).evaluate((element) => element.clientWidth);
  expect(await width('.menu-left')).toBe(64);
  await page.setViewportSize({ width: 1024, height: 700 });
  await title('Contacts').waitFor();
  expect(await title('Carla Mendes').isVisible()).toBe(true);
  await page.setViewportSize({ width: 1440, height: 700 });
  await expect.poll(() => width('.menu-left')).toBe(220);
  await page.setViewportSize({ width: 800, height: 700 });
  await title('Contacts').waitFor({ state: 'hidden' });
  await expect.poll(() => width('.menu-left')).toBe(64);
});

test('while the server is down, the banner says so', async () => {
  const banner = page.getByText('No server connection');
  await company.servers.stop();
  await banner.waitFor();
  await company.servers.listen();
  await page.evaluate('WSP.reconnect()');
  await banner.waitFor({ state: 'hidden' });
});
