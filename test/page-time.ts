import type { Page } from 'playwright-core';

/**
 * Puts the page's installed clock forward: animations end, and timers that are due run. A journey uses this to
 * show that nothing happens, however busy the machine is.
 */
export async function letPass(page: Page, milliseconds: number): Promise<void> {
  await page.evaluate(async () => {
    const ending = document.getAnimations().filter(({ effect }) => effect?.getTiming().iterations === 1);
    await Promise.allSettled(ending.map(({ finished }) => finished));
    // The clock also plays animation frames, but an observer needs a real one.
    await new Promise<void>((drawn) => {
      const observer = new IntersectionObserver(() => drawn(observer.disconnect()));
      observer.observe(document.body);
    });
  });
  await page.clock.runFor(milliseconds);
}

/** Waits for a request to the server and back, which comes after all that the page has sent so far. */
export async function roundTrip(page: Page): Promise<void> {
  await page.evaluate(() => fetch('/start.js', { cache: 'no-store' }).then((answer) => answer.text()));
}

/**
 * Stops the page's clock. This is only possible at a future time, so it is far enough ahead not to have passed
 * when the page gets the command.
 */
export async function stopClock(page: Page): Promise<void> {
  await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 10_000);
}
