import { accountOf } from '../dev/servers/company/account.ts';
import { foundCompany } from '../dev/servers/company/company.ts';
import { contactRecord } from '../dev/servers/company/directory.ts';
import type { Bench, Measurement } from '../tools/bench.ts';
import type { stage as Stage } from './people.page.ts';

declare const stage: typeof Stage;

const GROUPS = 300;
/** The time of a frame in ms, at 60 frames a second. */
const FRAME = 16;

/** Contact cards, groups and the history of a busy person in a large company. */
const bench: Bench = async ({ openPage }) => {
  const company = foundCompany({ people: 50_000 });
  const people = [...company.people.values()];
  const { calls } = accountOf(company, people[0]!);
  const page = await openPage('bench/people.page.ts');
  const given = [JSON.stringify(people.map(contactRecord)), JSON.stringify(calls), GROUPS] as const;
  await page.evaluate((values) => stage.fill(...values), given);

  const results: Measurement[] = [];
  /** The fastest of a few runs counts, so that other work on the machine doesn't matter. */
  const add = async (what: string, target: number, run: () => Promise<number>) => {
    const took = Math.min(await run(), await run(), await run());
    if (!(await page.evaluate(() => stage.rows()))) throw new Error(`Nothing was drawn: ${what}`);
    results.push({ what, took, target });
  };
  const card = () => page.evaluate((id) => stage.card(id), calls[0]!.contactId!);
  await add('a card among 50000 people', FRAME, card);
  await add(`its activity among ${calls.length} calls`, 50, () =>
    card().then(() => page.evaluate(() => stage.activity())),
  );
  await page.evaluate(() => stage.groups());
  await add(`a key in the filter of ${GROUPS} groups`, FRAME, () =>
    page.evaluate(() => stage.groupsKey('an').then(() => stage.groupsKey('ann'))),
  );
  await add(`the history of ${calls.length} calls`, 100, () => page.evaluate(() => stage.history()));
  await add('a key in its filter', FRAME, () =>
    page.evaluate(() => stage.historyKey('an').then(() => stage.historyKey('ann'))),
  );
  await page.close();
  return results;
};

export default bench;
