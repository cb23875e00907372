import type { Bench } from '../tools/bench.ts';
import { meter, quickest } from '../tools/meter.ts';
import type { stage as Stage } from './meets.page.ts';

declare const stage: typeof Stage;

/** The status of a large meet. */
const bench: Bench = async ({ openPage }) => {
  const page = await openPage('bench/meets.page.ts');
  await page.evaluate(() => stage.open());
  const work = await meter(page);
  const took = await quickest(() => work(() => page.evaluate(() => stage.answer())));
  await page.close();
  return [{ what: 'a meet of 300: a status answer is drawn', took, target: 16 }];
};

export default bench;
