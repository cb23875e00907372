/*
 * Times a long chooser and a broadcast to many views, and reports the fastest of five runs each,
 * as other work can only slow a run down.
 */
import type { Bench } from '../tools/bench.ts';
import type { stage as Stage } from './widgets.page.ts';

declare const stage: typeof Stage;

/** The parts that all screens use. */
const bench: Bench = async ({ openPage }) => {
  const page = await openPage('bench/widgets.page.ts');
  const rows = await page.evaluate(() => Array.from({ length: 5 }, () => stage.fillChooser(2000)));
  const messages = await page.evaluate(() => {
    // Opened once and outside the timing: ten parents with 29 parts each are the 300 views.
    stage.openViews(10);
    return Array.from({ length: 5 }, () => stage.broadcast(100));
  });
  await page.close();
  return [
    { what: '2000 rows to choose from are there', took: Math.min(...rows), target: 100 },
    { what: '100 messages reach 300 views', took: Math.min(...messages), target: 100 },
  ];
};

export default bench;
