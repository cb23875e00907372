import init, { type Database, type SAHPoolUtil, type Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { pause } from '../../www/app/core/utils/waiting.ts';
import { SQL_ERROR, type SqlError } from '../../www/app/store/sql/platform.ts';

/**
 * How long to wait for the file, in ms. While a page is being reloaded, its former self still holds it for a
 * moment, which is longer on a busy machine.
 */
const PATIENCE = 5000;
const LOOK_EVERY = 50;

const PRAGMAS = [
  // A write-ahead log makes commits several times faster than a journal. Here, it requires exclusive access to the
  // file.
  'locking_mode = EXCLUSIVE',
  'journal_mode = WAL',
  'synchronous = NORMAL',
  // Deleted data are also erased in the file, as the next user may be somebody else.
  'secure_delete = ON',
];

/** SQLite's own result codes. */
const SQLITE = { ERROR: 1, IOERR: 10, CORRUPT: 11, FULL: 13, CONSTRAINT: 19, NOTADB: 26 };

const codes: Partial<Record<number, number>> = {
  [SQLITE.ERROR]: SQL_ERROR.SYNTAX,
  [SQLITE.FULL]: SQL_ERROR.QUOTA,
  [SQLITE.CONSTRAINT]: SQL_ERROR.CONSTRAINT,
  [SQLITE.IOERR]: SQL_ERROR.DATABASE,
  [SQLITE.CORRUPT]: SQL_ERROR.DATABASE,
  [SQLITE.NOTADB]: SQL_ERROR.DATABASE,
};

/**
 * Whether the browser's quota is used up. The library reports that like any other failed write, and only its log
 * tells.
 */
let lacksRoom = false;

/** A database in the origin's private file system. Only one page can use it at a time. */
export class DatabaseFile {
  readonly sqlite: Sqlite3Static;
  database: Database;
  private readonly pool: SAHPoolUtil;
  private readonly name: string;
  /**
   * The number of the present file. Files can't be renamed, so a broken one keeps its name, and a new one gets
   * the next number.
   */
  private generation: number;

  /**
   * Opens the file, when the page before this one has released it. Rejects with a "TimeoutError" if another page
   * keeps it.
   */
  static async open(name: string): Promise<DatabaseFile> {
    const signal = AbortSignal.timeout(PATIENCE);
    await holdLock(`sql ${name}`, signal);
    const sqlite = await loadSqlite();
    return new DatabaseFile(sqlite, await takePool(sqlite, name), name);
  }

  private constructor(sqlite: Sqlite3Static, pool: SAHPoolUtil, name: string) {
    this.sqlite = sqlite;
    this.pool = pool;
    this.name = name;
    const numbers = pool.getFileNames().map((file) => Number(/\.(\d+)$/.exec(file)?.[1] ?? 0));
    this.generation = Math.max(0, ...numbers);
    try {
      this.database = this.connect();
    } catch (error) {
      if (!isBroken(error)) throw error;
      this.database = this.beginAnew();
    }
  }

  /** Erases dropped data from the log, and deletes broken files. */
  forgetDropped(): void {
    this.database.exec('PRAGMA wal_checkpoint(TRUNCATE)');
    this.removeFormer();
  }

  /**
   * Gives a broken file up. The next one to open the database gets an empty file. Until then all calls fail, so
   * that nobody takes it for complete.
   */
  setAside(): void {
    this.database.close();
    this.beginAnew().close();
  }

  private removeFormer(): void {
    const path = this.pathOf(this.generation - 1);
    for (const each of [path, `${path}-wal`]) this.pool.unlink(each);
  }

  private beginAnew(): Database {
    this.removeFormer();
    this.generation++;
    return this.connect();
  }

  private pathOf(generation: number): string {
    return `/${this.name}.${generation}`;
  }

  private connect(): Database {
    const database = new this.pool.OpfsSAHPoolDb(this.pathOf(this.generation));
    try {
      for (const pragma of PRAGMAS) database.exec(`PRAGMA ${pragma}`);
      database.exec('SELECT count(*) FROM sqlite_master');
      return database;
    } catch (error) {
      database.close();
      throw error;
    }
  }
}

/** Holds the lock until the worker ends. */
function holdLock(name: string, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const hold = () => new Promise(() => resolve());
    navigator.locks.request(name, { signal }, hold).catch(() => reject(signal.reason));
  });
}

function loadSqlite(): Promise<Sqlite3Static> {
  const error = (...parts: unknown[]) => {
    lacksRoom ||= parts.some((part) => nameOf(part) === 'QuotaExceededError');
  };
  // Only this file system: the library's other ones would start workers of their own.
  const disable = { vfs: { opfs: true, 'opfs-wl': true, kvvfs: true } };
  Object.assign(globalThis, { sqlite3ApiConfig: { error, warn() {}, disable } });
  return init();
}

/** Opens the files. Those of a worker that has ended become free a moment after its lock. */
async function takePool(sqlite: Sqlite3Static, name: string): Promise<SAHPoolUtil> {
  // Without the second option, the library would delete files that it can't open.
  const options = { name, preserveOnInitFailure: true, forceReinitIfPreviouslyFailed: true };
  const signal = AbortSignal.timeout(PATIENCE);
  for (;;) {
    try {
      return await sqlite.installOpfsSAHPoolVfs(options);
    } catch (error) {
      if (nameOf(error) !== 'NoModificationAllowedError') throw error;
      await pause(LOOK_EVERY, signal);
    }
  }
}

const nameOf = (error: unknown): unknown => Object(error).name;

/** SQLite's result code without the details: the lowest byte. */
const resultCodeOf = (error: unknown): number => Object(error).resultCode & 0xff;

export function isBroken(error: unknown): boolean {
  return [SQLITE.CORRUPT, SQLITE.NOTADB].includes(resultCodeOf(error));
}

export function asSqlError(error: unknown): SqlError {
  const isFull = lacksRoom && resultCodeOf(error) === SQLITE.IOERR;
  lacksRoom = false;
  const message = String(Object(error).message ?? error);
  if (isFull) return { code: SQL_ERROR.QUOTA, message };
  if (nameOf(error) === 'TimeoutError') return { code: SQL_ERROR.TIMEOUT, message };
  return { code: codes[resultCodeOf(error)] ?? SQL_ERROR.UNKNOWN, message };
}
