import { existsSync, readFileSync } from 'node:fs';
import { range, sumBy } from 'es-toolkit';
import { accountOf } from '../dev/servers/company/account.ts';
import type { Bench } from '../tools/bench.ts';
import { faults, signIn, until, withDesk, type App, type Desk } from '../tools/stress/desk.ts';

declare const app: App;

const CALLS = 6000;
const STARTS = 2;

/** Files that the first screen doesn't need. */
const notNeeded = /emoji-table|mapsiframe|adaptivecards|\/lang\/base\.(?!en\.)|\/i18n\/(?!.*\ben\b)/;

/** Gives Ann 6,000 calls. For this many colleagues, the company's own data have only 2,000. */
function lengthenHistory({ servers, ann }: Desk): void {
  const { calls } = accountOf(servers.company, ann);
  const known = [...calls];
  for (const number of range(calls.length, CALLS)) {
    const call = known[number % known.length]!;
    const date = new Date(Date.parse(call.date) - number).toISOString();
    calls.push({ ...call, id: `more${number}`, sessionUuid: `more${number}`, date, unread: false });
  }
  calls.sort((a, b) => b.date.localeCompare(a.date));
}

/**
 * Records when Enter is pressed at the login, and when Home is painted with tiles and inbox and accepts input.
 * Runs in the page before all other scripts.
 */
function timeHome(): void {
  let login = 0;
  const isUsable = () =>
    document.querySelector('.sc-outer') &&
    document.querySelector('.contact-row') &&
    app.kivo.app.userInputEnabled;
  const tell = () => Object.assign(window, { times: { login, home: performance.now() } });
  const look = () => (isUsable() ? setTimeout(tell) : requestAnimationFrame(look));
  performance.setResourceTimingBufferSize(5000);
  addEventListener('keydown', ({ timeStamp }) => (login = timeStamp), true);
  look();
}

/** The page's own files that were requested until then, without the servers' answers. */
async function filesUntil({ page }: Desk, time: number) {
  const entries = await page.evaluate(() =>
    (performance.getEntriesByType('resource') as PerformanceResourceTiming[]).map(
      ({ name, startTime, decodedBodySize }) => ({
        path: new URL(name).pathname,
        startTime,
        bytes: decodedBodySize,
      }),
    ),
  );
  return entries.filter(({ path, startTime }) => startTime < time && existsSync(`dist/www${path}`));
}

/** A part of each file's content, by which it is found if it was built into one of the page's scripts. */
const marks = {
  'the emoji table': 'Grinning Face',
  'a translation': 'Einstellungen',
};

function needless(paths: string[]): string[] {
  const inside = (path: string) =>
    Object.entries(marks)
      .filter(([, mark]) => readFileSync(`dist/www${path}`, 'latin1').includes(mark))
      .map(([name]) => `${name} in ${path}`);
  return [...paths.filter((path) => notNeeded.test(path)), ...paths.flatMap(inside)];
}

async function startAgain({ page, ann }: Desk) {
  await page.reload();
  await page.getByLabel('Password').fill(ann.password);
  await page.keyboard.press('Enter');
  await until(page, 'window.times');
  await until(page, 'Ferrun.isSyncDone() && MODEL.isLateStartFinished()');
  return page.evaluate<{ login: number; home: number }>('times');
}

/** Somebody with 10,000 colleagues, 6,000 calls and 1,000 conversations opens the app again. */
const bench: Bench = () =>
  withDesk({ people: 10_000, moreConversations: 1000 }, async (desk) => {
    const { page, uncaught } = desk;
    lengthenHistory(desk);
    await signIn(desk);
    await until(page, `CALL_LOGS.getAllCallLogs().length >= ${CALLS}`);
    await until(page, 'Ferrun.getConvId().then((ids) => ids.length >= 1000)');
    await page.evaluate('SETTINGS.save()');
    await page.addInitScript(timeHome);
    const starts = [];
    while (starts.length < STARTS) starts.push(await startAgain(desk));

    const files = await filesUntil(desk, starts.at(-1)!.home);
    for (const { path, bytes } of files) console.log(`the start loads ${path}: ${bytes} bytes`);
    return [
      {
        what: 'the start: Home is usable after the login',
        took: Math.min(...starts.map(({ login, home }) => home - login)),
        target: 1000,
      },
      {
        what: 'the start: files until then',
        took: sumBy(files, ({ bytes }) => bytes) / 1000,
        target: 4000,
        unit: 'kB',
      },
      faults('the start: loaded without need', needless(files.map(({ path }) => path))),
      faults('the start: uncaught errors', uncaught),
    ];
  });

export default bench;
