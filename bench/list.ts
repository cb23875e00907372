import { contactRecord } from '../dev/servers/company/directory.ts';
import { makePeople } from '../dev/servers/company/people.ts';
import type { Bench, Measurement } from '../tools/bench.ts';
import type { stage as Stage } from './list.page.ts';
import { meter, quickest } from '../tools/meter.ts';

declare const stage: typeof Stage;

const PEOPLE = 50_000;
/**
 * The limit for the slowest frame while scrolling, in ms. Most frames keep to 16. Two are needed when a whole
 * page of rows is new: rows outside the window are neither laid out nor painted, and filling them takes a tenth
 * of the time, so the rest is for painting the visible ones.
 */
const SLOWEST_FRAME = 33;

/** A list of everybody in a large window, while somebody types, scrolls and looks on. */
const bench: Bench = async ({ openPage }) => {
  const page = await openPage('bench/list.page.ts');
  await page.setViewportSize({ width: 1440, height: 1280 });
  await page.evaluate((people) => stage.open(people), JSON.stringify(makePeople(PEOPLE).map(contactRecord)));
  const work = await meter(page);
  const results: Measurement[] = [];
  const add = (what: string, took: number, target: number) =>
    results.push({ what: `${PEOPLE} in a list: ${what}`, took, target });

  for (const text of ['', 'a', 'anna']) {
    const took = await quickest(async () => {
      await page.evaluate((typed) => stage.find(typed), text);
      return work(() => page.evaluate(() => stage.show()));
    });
    add(text ? `show who is found by "${text}"` : 'show everybody', took, 50);
  }
  await page.evaluate(() => stage.find(''));
  await page.evaluate(() => stage.show());

  for (const step of [60, 1000, 15_000]) {
    const frames = Array.from({ length: 80 }, () => Infinity);
    for (let run = 0; run < 3; run++) {
      for (const [number, before] of frames.entries()) {
        const scroll = () => page.evaluate((top) => stage.scrollTo(top), number * step);
        frames[number] = Math.min(before, await work(scroll));
      }
    }
    // The first frame is left out, as the way back to the top is longer than a step.
    add(`the slowest frame while scrolling by ${step} px`, Math.max(...frames.slice(1)), SLOWEST_FRAME);
  }
  add('300 people change at once', await quickest(() => work(() => page.evaluate(() => stage.change()))), 25);
  add(
    'a new order of names',
    await quickest(() => work(() => page.evaluate(() => stage.reverseNames()))),
    200,
  );
  await page.close();
  return results;
};

export default bench;
