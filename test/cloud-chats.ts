import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { chatsOn } from './chat-page.ts';
import { press } from './visit.ts';

/** What a person sees of their conversations and streams on the cloud, once the app has fetched them. */
export async function cloudChatsOn(page: Page) {
  await expect.poll(() => page.evaluate('Ferrun.isSyncDone() && CONTACTS.isSyncDone()')).toBe(true);
  const { menuItem, row, titles, pick } = chatsOn(page);
  const element = page.locator('ferrun-chat');
  const field = element.getByRole('textbox');
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  let left = 10;
  return {
    page,
    menuItem,
    row,
    titles,
    pick,
    element,
    field,
    button,
    tab: (name: string) => page.getByRole('tab', { name }),
    heading: (name: string) => element.getByRole('heading', { name, exact: true }),
    message: (text: string) => element.locator('chat-item', { hasText: text }),
    isUnread: async (name: string) => /\bunread\b/.test((await row(name).getAttribute('class')) ?? ''),

    draft: () => field.evaluate((box) => (box instanceof HTMLTextAreaElement ? box.value : box.textContent)),

    /**
     * Waits for a dialog with this text, and closes it. Dialogs in a row are pressed at different places, as a second
     * press at the same one could count as a repetition.
     */
    async dismiss(text: string): Promise<void> {
      const dialog = page.locator('dialog', { hasText: text });
      left = 50 - left;
      await press(dialog.getByRole('button', { name: 'OK' }), { x: left, y: 12 });
      await dialog.waitFor({ state: 'detached' });
    },

    async write(text: string): Promise<void> {
      await field.fill(text);
      await field.press('Enter');
    },

    /** Chooses an action from a row's context menu. */
    async choose(name: string, action: string): Promise<void> {
      await expect.poll(() => page.evaluate('kivo.app.userInputEnabled')).toBe(true);
      await row(name).click({ button: 'right', position: { x: 80, y: 20 } });
      await press(page.locator('.custom-context-menu').getByText(action, { exact: true }));
    },
  };
}
