import { writeFile } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { contactRecord } from '../dev/servers/company/directory.ts';
import { makePeople } from '../dev/servers/company/people.ts';
import type { Bench, Measurement } from '../tools/bench.ts';
import { buildSqlStore } from '../tools/build.ts';
import type { stage } from './store.page.ts';

/**
 * For each number of contacts, the limits in ms for writing, reading, blocking the page while reading, indexing
 * all numbers, and looking 1000 of them up. The page is blocked by garbage collections, which grow with the data.
 * The app indexes each piece when it comes, so nobody waits for the whole.
 */
const targets = [
  { people: 10_000, write: 2000, read: 1000, held: 50, index: 150, lookUp: 16 },
  { people: 50_000, write: 12_000, read: 2000, held: 100, index: 500, lookUp: 16 },
];

const backEnds = ['object store', 'SQL'] as const;

/** The page fetches the records from this file: as an argument, so many would take minutes. */
const RECORDS = 'bench/contacts.json';

/** Reads the stored directory, as a start does. */
const bench: Bench = async ({ openPage }) => {
  const results: Measurement[] = [];
  await buildSqlStore();
  const page = await openPage('bench/store.page.ts', { onDisk: true });
  for (const target of targets) {
    await writeFile(`dist/dev/${RECORDS}`, JSON.stringify(makePeople(target.people).map(contactRecord)));
    for (const backEnd of backEnds) results.push(...(await measure(page, backEnd, target)));
  }
  await page.close();
  return results;
};

async function measure(
  page: Page,
  backEnd: (typeof backEnds)[number],
  { people, ...target }: (typeof targets)[number],
): Promise<Measurement[]> {
  // A new page, so that nothing of the last run is in memory.
  await page.reload();
  const took = await page.evaluate(
    ([path, name]) => (globalThis as unknown as { stage: typeof stage }).stage.run(path, name),
    [RECORDS, backEnd] as const,
  );
  if (took.count !== people) throw new Error(`${took.count} of ${people} contacts came back`);
  const of = (what: string, name: keyof typeof target) => ({
    what: `${people} contacts, ${backEnd}: ${what}`,
    took: took[name],
    target: target[name],
  });
  return [
    of('store them', 'write'),
    of('read them at a start', 'read'),
    of('the page held meanwhile', 'held'),
    of('index their numbers', 'index'),
    of('name 1000 callers', 'lookUp'),
  ];
}

export default bench;
