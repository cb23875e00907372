import { contactRecord } from '../dev/servers/company/directory.ts';
import { makePeople } from '../dev/servers/company/people.ts';
import type { Bench, Measurement } from '../tools/bench.ts';
import { buildSqlWorker } from '../tools/build.ts';
import type { stage } from './store.page.ts';

/** For each size: write, read, hold the page meanwhile, index all numbers, look 1000 of them up; in ms. */
const targets = [
  { people: 10_000, write: 2000, read: 1000, held: 50, index: 100, lookUp: 5 },
  { people: 50_000, write: 10_000, read: 2000, held: 50, index: 500, lookUp: 5 },
];

const backEnds = ['object store', 'SQL'] as const;

/** The stored directory, as a start finds it. */
const bench: Bench = async ({ openPage }) => {
  const results: Measurement[] = [];
  await buildSqlWorker('dist/dev/sql');
  const runs = targets.flatMap((size) => backEnds.map((backEnd) => ({ ...size, backEnd })));
  for (const { people, backEnd, ...target } of runs) {
    const page = await openPage('bench/store.page.ts', { onDisk: true });
    const records = JSON.stringify(makePeople(people).map(contactRecord));
    const took = await page.evaluate(
      ([text, name]) => (globalThis as unknown as { stage: typeof stage }).stage.run(text, name),
      [records, backEnd] as const,
    );
    if (took.count !== people) throw new Error(`${took.count} of ${people} contacts came back`);
    const add = (what: string, name: keyof typeof target) =>
      results.push({
        what: `${people} contacts, ${backEnd}: ${what}`,
        took: took[name],
        target: target[name],
      });
    add('store them', 'write');
    add('read them at a start', 'read');
    add('the page held meanwhile', 'held');
    add('index their numbers', 'index');
    add('name 1000 callers', 'lookUp');
    await page.close();
  }
  return results;
};

export default bench;
