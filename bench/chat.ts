import type { Bench } from '../tools/bench.ts';
import type { stage } from './chat.page.ts';

/** A device with the chats of several years. */
const bench: Bench = async ({ openPage }) => {
  const page = await openPage('bench/chat.page.ts');
  const took = await page.evaluate(() => (globalThis as unknown as { stage: typeof stage }).stage.run());
  await page.close();
  if (!took.isRight) throw new Error('The chats did not come out as they went in');
  return [
    { what: '20000 chat messages: sum them up at a start', took: took.summary, target: 1000 },
    { what: 'open a conversation of 5000', took: took.open, target: 200 },
    { what: 'file 500 texts that come at once', took: took.burst, target: 2000 },
  ];
};

export default bench;
