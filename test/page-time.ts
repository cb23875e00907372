import type { Page } from 'playwright-core';

/**
 * Lets time pass on a page whose clock is installed: what moves comes to rest, and the timers that fall due run.
 * That is how a journey shows that nothing happens, however busy the machine is.
 */
export async function letPass(page: Page, milliseconds: number): Promise<void> {
  await page.evaluate(async () => {
    const ending = document.getAnimations().filter(({ effect }) => effect?.getTiming().iterations === 1);
    await Promise.allSettled(ending.map(({ finished }) => finished));
    // The clock plays the animation frames; an observer waits for a real one.
    await new Promise<void>((drawn) => {
      const observer = new IntersectionObserver(() => drawn(observer.disconnect()));
      observer.observe(document.body);
    });
  });
  await page.clock.runFor(milliseconds);
}

/** Goes to the server and back, behind the requests that the page has sent so far. */
export async function roundTrip(page: Page): Promise<void> {
  await page.evaluate(() => fetch('/start.js', { cache: 'no-store' }).then((answer) => answer.text()));
}

/** The clock stops only at a time to come: one so far ahead that it hasn't passed when the page hears of it. */
export async function stopClock(page: Page): Promise<void> {
  await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 10_000);
}
