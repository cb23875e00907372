import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { press } from './visit.ts';

/** What a person does with meets and conferences. */
export function meetsOn(page: Page) {
  const dialDialog = page.getByRole('dialog', { name: 'Place Call With:' });
  return {
    dialDialog,
    choose: (name: string | RegExp) => press(dialDialog.getByRole('option', { name })),
    joinByBanner: () => press(page.getByRole('alert').getByRole('button', { name: 'Join' })),
    async pick(...names: string[]): Promise<void> {
      const picker = page.locator('.participant-picker');
      for (const name of names) {
        await picker.getByLabel('Search', { exact: true }).fill(name);
        const row = picker.locator('.picker-best, button.line').filter({ hasText: name });
        // "Add" also means a whole address that is still in the search.
        if (name.includes('@') && name === names.at(-1)) await row.waitFor();
        else await press(row);
      }
      await press(picker.getByRole('button', { name: 'Add', exact: true }));
    },
    /** The tab that opens: at once as long as the user's press counts, otherwise after a question. */
    async tabOpened(): Promise<Page> {
      const question = page.getByRole('button', { name: 'Open', exact: true });
      const found = () =>
        page
          .context()
          .pages()
          .find((each) => each.url().includes('/wd/'));
      await expect.poll(async () => Boolean(found()) || question.isVisible()).toBe(true);
      if (!found()) await press(question);
      await expect.poll(found).toBeDefined();
      return found()!;
    },
  };
}
