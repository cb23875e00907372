/*
 * Opens the channel list in a page and measures two steps there through the meter, keeping the
 * quickest result of each.
 */
import type { Bench } from '../tools/bench.ts';
import { meter, quickest } from '../tools/meter.ts';
import type { stage as Stage } from './channels.page.ts';

declare const stage: typeof Stage;

/** The regular update for somebody with 2,000 team channels. */
const bench: Bench = async ({ openPage }) => {
  const page = await openPage('bench/channels.page.ts');
  await page.evaluate(() => stage.open());
  const work = await meter(page);
  // Has to run before changeOne, which replaces a channel in one of the two lists, so that they no
  // longer match.
  const compared = await quickest(() => work(() => page.evaluate(() => stage.compare())));
  const drawn = await quickest(() => work(() => page.evaluate(() => stage.changeOne())));
  await page.close();
  return [
    { what: '2000 channels: compare two lists', took: compared, target: 10 },
    { what: '2000 channels: one of them changes', took: drawn, target: 16 },
  ];
};

export default bench;
