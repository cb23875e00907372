import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { buildSettings } from '../www/start/settings.ts';
import { dayCode } from '../www/app/views/settings/day-code.ts';
import { listsOf } from './lists.ts';
import { press } from './visit.ts';

/** What a person does in the settings. */
export function settingsOf(page: Page) {
  const lists = listsOf(page);
  const { pane, dialog } = lists;
  const sections = page.locator('.settings-sections');
  const settled = () => page.locator('.slidepageout').waitFor({ state: 'detached' });
  const button = (name: string) => pane.getByRole('button', { name, exact: true });

  /** Opens a section, then follows these links. */
  async function go(section: string, ...links: string[]): Promise<void> {
    await press(sections.getByRole('button', { name: section }));
    for (const link of links) await press(page.locator(`.subpage:not([inert]) [data-label="${link}"]`));
  }

  return {
    ...lists,
    sections,
    button,
    go,
    toggle: (name: string) => pane.getByRole('switch', { name, exact: true }).first(),
    field: (name: string) => page.locator('.subpage:not([inert])').getByLabel(name, { exact: true }),
    async open(): Promise<void> {
      // Waits for the app's first page, which would replace this one.
      await expect.poll(() => page.evaluate('kivo.app.pages.currentPage')).toBeTruthy();
      await page.evaluate(`kivo.app.sendBroadcastMessage({ name: 'showPage', pageName: 'settings' })`);
      await sections.waitFor();
    },
    async choose(name: string, option: string): Promise<void> {
      await press(pane.getByRole('combobox', { name }));
      await press(page.getByRole('option', { name: option, exact: true }));
    },
    /** Waits for a notice with this text, and closes it. */
    async hears(text: string): Promise<void> {
      const notice = page.getByRole('alertdialog').filter({ hasText: text });
      await press(notice.getByRole('button', { name: 'OK' }));
      await notice.waitFor({ state: 'detached' });
    },
    /** Unlocks the extended settings. The page's clock must be at this day. */
    async unlock(day: Date): Promise<void> {
      await go('About');
      await page.getByText('Server Version:').waitFor();
      await page.evaluate('STORAGE.getAdminSettings()');
      for (let tap = 0; tap < 3; tap++) await page.locator('.about-text').dispatchEvent('tap');
      await pane.getByRole('textbox').fill(dayCode(day, buildSettings)!);
      await press(button('Check passcode'));
      await press(dialog.getByRole('button', { name: 'OK' }));
      await press(button('Extended settings'));
      await sections.getByRole('button', { name: 'Account Options' }).waitFor();
      await settled();
    },
  };
}
