import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { useBrowser } from './browser.ts';
import { useCompany } from './company.ts';
import { openAs } from './visit.ts';

// More people than are read at a time.
const company = useCompany({ platform: 'win10', store: 'sql', people: 520 });
const browser = useBrowser(company.browserArgs);

const inApp = (page: Page) => page.getByRole('button', { name: 'Ann Reed' }).first().waitFor();

test('on the SQL store the app starts without its server, and finds a colleague', async () => {
  const page = await openAs(company, browser);
  const stored = `(async (count = 0) => (await DATASTORE.loadContacts(() => count++), count))()`;
  await expect.poll(() => page.evaluate(stored)).toBe(520);
  await expect.poll(() => page.evaluate('STORAGE.getAccountInfo()')).toBeTruthy();
  await expect.poll(() => page.evaluate('DATASTORE.getShortcuts()')).not.toEqual([]);
  expect(await page.evaluate('indexedDB.databases()')).not.toContainEqual(
    expect.objectContaining({ name: 'vorlund' }),
  );

  company.servers.troubles.make({ at: 'service', cut: true });
  await page.reload();
  await inApp(page);
  // The second page waits some seconds for the file, and the first one goes on.
  const second = await page.context().newPage();
  await second.goto(company.address, { waitUntil: 'commit' });

  await page.getByPlaceholder('Search or Dial').fill('Elin Strand');
  await page.getByText('Elin Strand').first().waitFor();
  const locked = 'SHORTCUTS.getShortcutsList().filter(({ editable }) => editable === false).length';
  await expect.poll(() => page.evaluate(locked)).toBe(1);

  await second.getByText('you have another Dravix tab open').waitFor();
  expect(await second.getByText('Database Error').count()).toBe(0);
  expect(await page.evaluate(stored)).toBe(520);
});
