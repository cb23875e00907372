import { mkdir } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { fullCompany } from '../dev/servers/start.ts';
import { withApp } from './bench-app.ts';

// Takes the README's pictures from the running app.

const folder = 'docs';
const desktop = { width: 1280, height: 800 };
const phone = { width: 390, height: 800 };

/** Takes a picture when all animations are over. */
async function shoot(page: Page, name: string): Promise<void> {
  await page.mouse.move(0, 0);
  await page.waitForTimeout(1500);
  await page.screenshot({ path: `${folder}/${name}.png`, animations: 'disabled' });
}

await mkdir(folder, { recursive: true });
await withApp(
  async (page, { actions }) => {
    const text = (shown: string) => page.getByText(shown).filter({ visible: true }).first();
    await page.setViewportSize(desktop);
    await page.getByLabel('Password').press('Enter');
    await page.getByRole('button', { name: 'Skip' }).click();
    await text('Your current location is').waitFor();
    await text('Your current location is').waitFor({ state: 'hidden' });
    await shoot(page, 'home');

    await page.locator('.menu-item-chat').click();
    await page.locator('.chat-list').getByRole('option', { name: 'Bob Hale' }).first().click();
    await page.locator('ferrun-chat chat-item').first().waitFor();
    await shoot(page, 'chat');

    await page.setViewportSize(phone);
    actions.call({ from: 'bob', to: 'ann' });
    await page.locator('.inboundcall').getByRole('button', { name: 'Accept' }).first().click();
    await text('Hold').waitFor();
    await shoot(page, 'call');
  },
  { ...fullCompany, chat: 'cloud' },
);
