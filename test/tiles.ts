import type { Locator, Page } from 'playwright-core';

export const tiles = (page: Page): Locator =>
  page.getByRole('listbox', { name: 'Shortcuts' }).getByRole('option');

export const tile = (page: Page, name: string): Locator =>
  tiles(page).filter({ has: page.locator('.first-line-primary', { hasText: name }) });

/** The first word of each tile's name, in order. */
export async function tileOrder(page: Page): Promise<string> {
  const names = await tiles(page).locator('.first-line-primary').allTextContents();
  return names.map((name) => name.split(' ')[0]).join(' ');
}

/** A point on a tile that stands still. `across` is the share of its width. */
export async function pointOn(page: Page, name: string, across: number): Promise<{ x: number; y: number }> {
  await tile(page, name).evaluate((element) =>
    Promise.allSettled(element.getAnimations().map(({ finished }) => finished)),
  );
  const { x, y, width, height } = (await tile(page, name).boundingBox())!;
  return { x: x + width * across, y: y + height / 3 };
}
