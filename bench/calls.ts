/*
 * Prepares one page with 50,000 contacts and 100 dial rules, then times events, partner search and
 * dialling in it, one after the other.
 */
import type { Bench } from '../tools/bench.ts';

/** Measures the call model without its screens. */
const bench: Bench = async ({ openPage }) => {
  const page = await openPage('bench/calls.page.ts');
  const run = (call: string) => page.evaluate<number>(`stage.${call}`);
  // The later calls rely on the contacts, stubs and rules that this leaves in the page.
  await run('prepare(50_000, 100)');
  const results = [
    { what: '50000 contacts, 20 calls: an event of a call', took: await run('events(1000, 20)'), target: 1 },
    { what: '20 softphone calls find their partners among 20', took: await run('partners(20)'), target: 2 },
    { what: '100 dial rules: from the press to the request', took: await run('dial()'), target: 100 },
  ];
  await page.close();
  return results;
};

export default bench;
