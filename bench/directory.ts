import { contactRecord } from '../dev/servers/company/directory.ts';
import { makePeople } from '../dev/servers/company/people.ts';
import type { Bench, Measurement } from '../tools/bench.ts';
import type { stage as Stage } from './directory.page.ts';

declare const stage: typeof Stage;

/** Texts that people type. They are searched key by key, each time with one character more. */
const typed = ['anna sm', 'e a i', '+49 30 555', '20 01', 'sales', 'uc.test', 'zzz'];

/** The number of contacts that the directory's sync gets at a time. */
const CHUNK = 200;

/** The search of the directory while somebody types. The slowest keystroke counts. */
const bench: Bench = async ({ openPage }) => {
  const results: Measurement[] = [];
  for (const [people, target] of [
    [10_000, 16],
    [50_000, 50],
  ] as const) {
    const page = await openPage('bench/directory.page.ts');
    const records = makePeople(people).map(contactRecord);
    if ((await page.evaluate((all) => stage.fill(all), JSON.stringify(records))) !== people)
      throw new Error('Somebody is missing');

    const texts = typed.flatMap((text) => [...text].map((_, end) => text.slice(0, end + 1)));
    const times = await page.evaluate((keys) => stage.answer(keys), texts);
    const took = Math.max(...times);
    const slowest = texts[times.indexOf(took)];
    results.push({ what: `${people} contacts: a key in the search, at worst "${slowest}"`, took, target });

    const chunk = JSON.stringify(records.slice(0, CHUNK));
    results.push({
      what: `${people} contacts: the first key after ${CHUNK} have changed`,
      took: await page.evaluate((more) => stage.answerAfter(more, 'ann'), chunk),
      target,
    });
    await page.close();
  }
  return results;
};

export default bench;
