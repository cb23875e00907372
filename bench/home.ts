import { contactRecord } from '../dev/servers/company/directory.ts';
import { makePeople } from '../dev/servers/company/people.ts';
import type { Bench, Measurement } from '../tools/bench.ts';
import type { stage as Stage } from './home.page.ts';
import { meter, quickest } from '../tools/meter.ts';

declare const stage: typeof Stage;

/** The search and the home page of somebody with 6,000 calls and 1,000 conversations. */
const bench: Bench = async ({ openPage }) => {
  const results: Measurement[] = [];
  for (const [people, target] of [
    [10_000, 16],
    [50_000, 50],
  ] as const) {
    const page = await openPage('bench/home.page.ts');
    await page.evaluate(
      (records) => stage.open(records),
      JSON.stringify(makePeople(people).map(contactRecord)),
    );
    const work = await meter(page);
    const add = (what: string, took: number, most: number) =>
      results.push({ what: `${people} people: ${what}`, took, target: most });
    for (const text of ['a', 'anna sm']) {
      const search = () => page.evaluate((typed) => stage.search(typed), text);
      add(`search everything for "${text}"`, await quickest(() => work(search), 20), target);
    }
    const findTargets = () => page.evaluate(() => stage.findTransferTargets('a'));
    add('20 people to transfer a call to', await quickest(() => work(findTargets)), 200);
    if (people === 10_000) {
      add('100 tiles and an inbox of 2000', await work(() => page.evaluate(() => stage.showHome())), 1000);
      add(
        '50 calls are missed',
        await quickest(() => work(() => page.evaluate(() => stage.missCalls(50)))),
        50,
      );
      add('tiles make way', await quickest(() => work(() => page.evaluate(() => stage.moveTile()))), 16);
    }
    await page.close();
  }
  return results;
};

export default bench;
