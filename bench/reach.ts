import type { Bench, Measurement } from '../tools/bench.ts';
import type { stage as Stage } from './reach.page.ts';

declare const stage: typeof Stage;

const pages = [
  ['schedules', 25, 'schedules'],
  ['selectLocation', 500, 'places'],
  ['ringgroup', 50, 'ring groups'],
] as const;

/** The lists by which a person decides how they can be reached, at their longest. */
const bench: Bench = async ({ openPage }) => {
  const page = await openPage('bench/reach.page.ts');
  await page.evaluate(() => stage.fill());
  const results: Measurement[] = [];
  for (const [name, rows, what] of pages) {
    const open = () => page.evaluate((given) => stage.open(...given), [name, rows] as const);
    results.push({
      what: `a page of ${rows} ${what}`,
      took: Math.min(await open(), await open()),
      target: 100,
    });
  }
  await page.close();
  return results;
};

export default bench;
