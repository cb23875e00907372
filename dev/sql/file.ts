import init, { type Database, type SAHPoolUtil, type Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { pause } from '../../www/app/core/utils/waiting.ts';
import { SQL_ERROR, type SqlError } from '../../www/app/store/sql/platform.ts';

/** A page that is being loaded anew holds the file for a moment, which is longer on a busy machine. In ms. */
const PATIENCE = 5000;
const LOOK_EVERY = 50;

const PRAGMAS = [
  // A commit only appends to a log, several times faster than by a journal. Here that needs the file for itself.
  'locking_mode = EXCLUSIVE',
  'journal_mode = WAL',
  'synchronous = NORMAL',
  // What is deleted is gone from the file too: the next user may be somebody else.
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

/** The library reports a write beyond the browser's quota like any other that failed. Only its log tells. */
let lacksRoom = false;

/** A database in the origin's private file system, which has one user at a time. */
export class DatabaseFile {
  readonly sqlite: Sqlite3Static;
  database: Database;
  private readonly pool: SAHPoolUtil;
  private readonly name: string;
  /** Files can't be renamed: a broken one keeps its name, and the new one has the next number. */
  private generation: number;

  /** Waits for the page before this one. Rejects with a "TimeoutError" when another one keeps the file. */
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

  /** What was dropped still stands in the log, and in a broken file from before. */
  forgetDropped(): void {
    this.database.exec('PRAGMA wal_checkpoint(TRUNCATE)');
    this.removeFormer();
  }

  /** Whoever opens it next finds an empty one. Until then nothing works, so that nobody takes it for whole. */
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

/** Until the worker ends. */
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
  // Its other file systems would start workers of their own.
  const disable = { vfs: { opfs: true, 'opfs-wl': true, kvvfs: true } };
  Object.assign(globalThis, { sqlite3ApiConfig: { error, warn() {}, disable } });
  return init();
}

/** The files of a worker that has ended are free a moment after its lock. */
async function takePool(sqlite: Sqlite3Static, name: string): Promise<SAHPoolUtil> {
  // Without the second option, the library deletes the files that it could not open.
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

/** The lowest byte is the kind; the rest tells details. */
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
