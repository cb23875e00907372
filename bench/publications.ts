import type { Bench } from '../tools/bench.ts';
import type { stage as Stage } from './publications.page.ts';

declare const stage: typeof Stage;

/** Many changes of the cloud platform at once, as after a long pause. */
const bench: Bench = async ({ openPage }) => {
  const page = await openPage('bench/publications.page.ts');
  const times = await page.evaluate(async () => {
    const runs = [];
    while (runs.length < 9) runs.push(await stage.spread(10_000, 40));
    return runs;
  });
  await page.close();
  const [, , , , took = Infinity] = times.toSorted((a, b) => a - b);
  return [{ what: '10000 changes from the cloud for 40 listeners', took, target: 50 }];
};

export default bench;
