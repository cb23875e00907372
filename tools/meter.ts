import type { Page } from 'playwright-core';

/** Measures how long the page's main thread works, in ms. Other work on the machine doesn't count. */
export async function meter(page: Page): Promise<(work: () => Promise<unknown>) => Promise<number>> {
  const browser = await page.context().newCDPSession(page);
  await browser.send('Performance.enable', { timeDomain: 'threadTicks' });
  const read = async () => {
    const { metrics } = await browser.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
  };
  return async (work) => {
    const before = await read();
    await work();
    return (await read()) - before;
  };
}

export async function quickest(run: () => Promise<number>, times = 5): Promise<number> {
  const taken: number[] = [];
  while (taken.length < times) taken.push(await run());
  return Math.min(...taken);
}
