import type { Bench } from '../tools/bench.ts';
import type { stage as Stage } from './phone-only.page.ts';

declare const stage: typeof Stage;

/** A client that is a phone only: how soon its floater is told of a call, and what is left after a day of calls. */
const bench: Bench = async ({ openPage }) => {
  const page = await openPage('bench/phone-only.page.ts');
  const rings = await page.evaluate(async () => [await stage.ring(), await stage.ring(), await stage.ring()]);
  const many = await page.evaluate(() => stage.talk(8, 0));
  const conference = await page.evaluate(() => stage.talk(1, 50));
  await page.evaluate(() => stage.spendDay(200));
  await page.close();
  return [
    { what: 'the floater is told of a ringing call', took: Math.min(...rings), target: 100 },
    { what: '8 calls are in the narrow window', took: many, target: 100 },
    { what: 'a conference of 50 is in the narrow window', took: conference, target: 100 },
  ];
};

export default bench;
