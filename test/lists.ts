import type { Page } from 'playwright-core';
import { press } from './visit.ts';

/** The ways through a list and the page beside it, or over it. */
export function listsOf(page: Page) {
  const list = page.locator('.maindiv main').first();
  const pane = page.locator('.subpage:not([inert])').last();
  const dialog = page.locator('dialog[open]').last();
  const rowsIn = (where: typeof list) => where.getByRole('option').filter({ visible: true });
  const choose = async (header: typeof list, entry: string) => {
    await press(header.getByRole('button', { name: 'More', exact: true }));
    await press(page.getByRole('menuitem', { name: entry, exact: true }));
  };
  return {
    list,
    pane,
    dialog,
    rows: () => rowsIn(list),
    row: (name: string | RegExp) => rowsIn(list).filter({ hasText: name }),
    /** The first lines of the rows in the list, or in the given place. */
    names: (where = list) => rowsIn(where).locator('.line-name').allInnerTexts(),
    go: (entry: string) => press(page.getByRole('menuitem', { name: entry })),
    tab: (name: string) => press(page.getByRole('tab', { name })),
    fromListMenu: (entry: string) =>
      choose(page.locator('.maindiv > .view-with-header > .header').first(), entry),
    fromPaneMenu: (entry: string) => choose(pane, entry),
    answer: (label: string) => press(dialog.getByRole('button', { name: label })),
    /** Marks a row in delete mode. */
    async mark(where: typeof list, name: string | RegExp): Promise<void> {
      await where.locator('.slide-bar.activated').waitFor();
      const id = await rowsIn(where).filter({ hasText: name }).first().getAttribute('id');
      await press(where.locator(`.slide-delete-box[aria-describedby="${id}"]`));
    },
    editingEnded: () => page.locator('.slide-bar.activated').waitFor({ state: 'detached' }),
    done: (where: typeof list) => press(where.getByRole('button', { name: 'Done' })),
  };
}

/** The servlet's answer when it refuses a request. */
export const refusal = (code = 'GENERIC') => ({ body: JSON.stringify({ apperror: { code } }) });
