import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import { press } from './visit.ts';

/** What a person sees of calls in their app, and presses there. */
export function callScreens(page: Page) {
  const name = 'Incoming Call';
  // It leaves the focus to whoever types, and is no dialog then.
  const ringing = page.getByRole('alertdialog', { name }).or(page.getByRole('group', { name }));
  const screen = page.getByRole('region', { name: 'Active Call' });
  const button = (name: string) => screen.getByRole('button', { name });
  const picker = page.getByRole('dialog', { name: /^(Transfer|Conference)$/ });
  const rows = screen.getByRole('listbox', { name: 'Active Call' }).locator('> li');

  /** One that is switched off takes the press and does nothing. */
  const use = async (what: Locator) => {
    await what.and(page.locator(':not([aria-disabled=true])')).waitFor();
    await press(what);
  };
  const more = async (item: string) => {
    await use(button('More'));
    await use(page.getByRole('menuitem', { name: item }));
  };

  return {
    ringing,
    screen,
    picker,
    rows,
    button,
    use,
    more,
    row: (name: string) => rows.filter({ hasText: name }),
    answer: () => use(ringing.getByRole('button', { name: 'Accept' })),
    /** Finds a colleague on the page that "Transfer" and "Conference" open. */
    async pick(name: string): Promise<void> {
      await picker.getByRole('textbox').fill(name);
      await press(picker.getByRole('option', { name }).first());
      await picker.locator('.person-card', { hasText: name }).waitFor();
    },
    /** No call is left on the screen. */
    async gone(): Promise<void> {
      await page.locator('.incall').waitFor({ state: 'hidden' });
      await page.locator('.inboundcall').waitFor({ state: 'hidden' });
      // A press in the next moment may still be meant for the call, and reaches nobody.
      const closing = page.locator('.incall[aria-disabled], .inboundcall[aria-disabled]');
      await closing.first().waitFor({ state: 'detached' });
    },
  };
}

/** As a double click does, or a press just when the other side hangs up: the next call is there by the second one. */
export async function pressTwice(button: Locator): Promise<void> {
  // A press as the screen comes does nothing.
  await expect.poll(() => button.isEnabled()).toBe(true);
  await button.evaluate(async (element: HTMLElement) => {
    const begun = performance.now();
    element.click();
    await new Promise((resolve) => setTimeout(resolve, 50));
    // A busy machine may be late: two slow presses are meant for two calls.
    if (performance.now() - begun < 500) element.click();
  });
}

/** Will press the place of a button as soon as the next call has its own there: `pressed` tells what that was. */
export function pressWhenAnotherCalls(button: Element): void {
  const { left, top, width } = button.getBoundingClientRect();
  const pressed = new Promise((resolve) => {
    const watch = new MutationObserver(() => {
      const there = document.elementFromPoint(left + width / 2, top + width / 2)?.closest('button');
      if (!there || there === button) return;
      watch.disconnect();
      there.click();
      resolve(there.textContent);
    });
    watch.observe(document.body, { subtree: true, childList: true, attributes: true });
  });
  Object.assign(window, { pressed });
}
