/*
 * Rings three times and presses five keys in a page made from call-screens.page.ts, then reports
 * the quickest of each against a limit in ms.
 */
import type { Bench } from '../tools/bench.ts';
import type { stage as Stage } from './call-screens.page.ts';

declare const stage: typeof Stage;

/** The time from a call's event or a finger's press to the screen. */
const bench: Bench = async ({ openPage }) => {
  const page = await openPage('bench/call-screens.page.ts');
  const rings = await page.evaluate(async () => [await stage.ring(), await stage.ring(), await stage.ring()]);
  // Each press loads and unloads its own keypad, so all five start from exactly 500 digits.
  const keys = await page.evaluate(() => Array.from({ length: 5 }, () => stage.pressKey(500)));
  await page.close();
  return [
    { what: 'a ringing call is on the screen', took: Math.min(...rings), target: 100 },
    { what: 'a key shows behind 500 digits', took: Math.min(...keys), target: 16 },
  ];
};

export default bench;
