import axe from 'axe-core';
import type { Page } from 'playwright-core';

/** The serious and critical problems that axe-core finds on the page, one line for each element. */
export async function barriersOn(page: Page): Promise<string[]> {
  if (!(await page.evaluate(`'axe' in window`))) await page.evaluate(axe.source);
  const violations = await page.evaluate(async () => {
    // Animations are finished first, as a fading element doesn't have its final contrast yet.
    const ends = (animation: Animation) => animation.effect?.getComputedTiming().endTime !== Infinity;
    const passing = document.getAnimations().filter((each) => ends(each) && each.playState === 'running');
    await Promise.allSettled(passing.map(({ finished }) => finished));
    const { run } = (window as unknown as { axe: typeof axe }).axe;
    return (await run(document, { resultTypes: ['violations'], iframes: false, preload: false })).violations;
  });
  return violations.flatMap(({ id, nodes }) =>
    nodes
      .filter(({ impact }) => impact === 'serious' || impact === 'critical')
      .map(({ html, failureSummary }) => `${id}: ${html.slice(0, 160)} ${failureSummary}`),
  );
}
