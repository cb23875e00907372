import type { Bench } from '../tools/bench.ts';
import type { stage } from './cloud-chat.page.ts';

/** The lists of somebody with conversations with everybody. */
const bench: Bench = async ({ openPage }) => {
  const page = await openPage('bench/cloud-chat.page.ts');
  const took = await page.evaluate(() => (globalThis as unknown as { stage: typeof stage }).stage.run());
  await page.close();
  if (!took.isRight) throw new Error('The conversations did not come out as they went in');
  return [
    { what: '1000 cloud conversations and 200 streams: make them', took: took.first, target: 300 },
    { what: 'merge the same lists again', took: took.again, target: 300 },
    { what: 'word all their rows', took: took.texts, target: 100 },
  ];
};

export default bench;
