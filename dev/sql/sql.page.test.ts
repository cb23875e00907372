/*
 * Checks the SQL store with real workers and files in the origin's private file system.
 * `openInNewTab` installs a fresh store, whose first transaction starts a worker of its own, and
 * `run` turns a transaction into a promise of a row or an error text. Files outlive their workers,
 * so each test has its own database name, and `killWorkers` can end a tab in the middle of a test
 * without losing what was committed.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { sqlHost, type SqlDatabase, type SqlTransaction } from '../../www/app/store/sql/platform.ts';
import { killWorkers, useSql, workers } from './sql.fixture.ts';

// Each tab loads SQLite again, and sometimes waits for another one.
vi.setConfig({ testTimeout: 120_000 });
afterEach(killWorkers);

/** Opens the database as in a new tab. */
function openInNewTab(name: string): SqlDatabase {
  useSql();
  return sqlHost.openDatabase!(name, '1', name, 0);
}

/** Runs the statements, and gives the first row of the last one, or the error's code. */
function run(database: SqlDatabase, ...statements: string[]): Promise<unknown> {
  return new Promise((resolve) => {
    let row: unknown;
    // Each statement's callback overwrites `row`, so the last one wins. As there are callbacks,
    // the commit comes with a second, empty batch.
    const body = (transaction: SqlTransaction) => {
      for (const sql of statements) transaction.executeSql(sql, [], (_, { rows }) => (row = rows.item(0)));
    };
    database.transaction(
      body,
      ({ code }) => resolve(`error ${code}`),
      () => resolve(row),
    );
  });
}

const NOTE = ['CREATE TABLE notes (text PRIMARY KEY)', `INSERT INTO notes VALUES ('kept')`];
const COUNT = 'SELECT count(*) AS notes FROM notes';

test('a second tab is refused and wipes nothing; it gets in once the first is killed, and finds its last write', async () => {
  const [first, second] = [openInNewTab('tabs'), openInNewTab('tabs')];
  await run(first, ...NOTE);
  expect(await run(second, COUNT)).toBe('error 7');
  await run(first, `INSERT INTO notes VALUES ('last')`);
  killWorkers();
  // A failed opening leaves the connection without a worker, so each further try starts a new one.
  await expect.poll(() => run(second, COUNT)).toEqual({ notes: 2 });
});

test('a failed insert rolls its transaction back; a finished one takes no statement', async () => {
  const database = openInNewTab('rollback');
  await run(database, ...NOTE);
  // The second insert repeats the key 'kept'. The row 'new' was written before it in the same
  // transaction and must vanish too, which leaves a count of 1.
  expect(await run(database, `INSERT INTO notes VALUES ('new')`, NOTE[1]!)).toBe('error 6');
  const finished = await new Promise<SqlTransaction>((resolve) => database.transaction(resolve));
  expect(await run(database, COUNT)).toEqual({ notes: 1 });
  expect(() => finished.executeSql(COUNT)).toThrow('has finished');
});

test('a worker that dies fails all that waits', async () => {
  const database = openInNewTab('death');
  await run(database, ...NOTE);
  const waiting = [run(database, COUNT), run(database, COUNT)];
  // Neither transaction has been sent yet, as both start in a later microtask. They fail because
  // the connection remembers the death.
  workers.at(-1)!.dispatchEvent(new ErrorEvent('error'));
  expect(await Promise.all(waiting)).toEqual(['error 1', 'error 1']);
});

test('a file that is no database is kept beside a new one, until that is cleaned', async () => {
  // A drop empties the log, so that all data are in this one file.
  await run(openInNewTab('broken'), ...NOTE, 'DROP TABLE IF EXISTS other');
  killWorkers();
  const root = await navigator.storage.getDirectory();
  const folder = await (await root.getDirectoryHandle('.broken')).getDirectoryHandle('.opaque');
  async function fileWith(text: string) {
    for await (const handle of folder.values()) {
      if (handle.kind !== 'file') continue;
      const position = await placeOf(text, handle);
      // The library puts a header of its own before the database, so a match lies beyond 0; -1
      // means that the text is absent.
      if (position > 0) return { handle, position };
    }
    return undefined;
  }
  const { handle, position } = (await fileWith('SQLite format'))!;
  // Repeated, as the worker releases the file a moment after its end.
  const spoil = async () => {
    const writing = await handle.createWritable({ keepExistingData: true });
    // These 14 bytes replace the start of SQLite's 16-byte signature, so the next opening finds no
    // database.
    await writing.write({ type: 'write', position, data: 'Nothing of use' });
    await writing.close();
    return true;
  };
  await expect.poll(spoil).toBe(true);

  expect(await run(openInNewTab('broken'), ...NOTE, COUNT)).toEqual({ notes: 1 });
  killWorkers();
  await expect.poll(() => fileWith('Nothing of use')).toBeDefined();

  // Committing a drop also deletes the file of the previous number: here number 0, the spoilt one,
  // while number 1 is in use.
  await run(openInNewTab('broken'), 'DROP TABLE notes');
  killWorkers();
  await expect.poll(() => fileWith('Nothing of use')).toBeUndefined();
});

async function placeOf(text: string, handle: FileSystemFileHandle): Promise<number> {
  const bytes = await (await handle.getFile()).arrayBuffer();
  return new TextDecoder('latin1').decode(bytes).indexOf(text);
}
