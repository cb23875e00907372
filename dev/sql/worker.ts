import type { PreparedStatement } from '@sqlite.org/sqlite-wasm';
import { SQL_ERROR, type SqlRow, type SqlValue } from '../../www/app/store/sql/platform.ts';
import { asSqlError, DatabaseFile, isBroken } from './file.ts';
import type { Batch, Order, Outcome, Reply } from './messages.ts';

// The worker with SQLite. Only it uses the file.

let file: DatabaseFile;
let hasDropped = false;

addEventListener('message', async ({ data: order }: MessageEvent<Order>) => {
  const outcomes: Outcome[] = [];
  try {
    if (order.do === 'open') file = await DatabaseFile.open(order.name);
    else if (!file.database.isOpen()) return reply({ outcomes, error: unusable });
    else if (order.do === 'run') run(order, outcomes);
    else rollBack();
    reply({ outcomes });
  } catch (error) {
    if (order.do !== 'open') recoverFrom(error);
    reply({ outcomes, error: asSqlError(error) });
  }
});

const unusable = { code: SQL_ERROR.DATABASE, message: 'The database file is broken' };

function reply(message: Reply): void {
  postMessage(message);
}

/**
 * Runs the statements. Reads need no transaction in SQLite, as nobody else has the file and the page runs one
 * transaction at a time.
 */
function run({ statements, isReadOnly, isLast }: Batch, outcomes: Outcome[]): void {
  const { database, sqlite } = file;
  if (!isReadOnly && !isInTransaction()) database.exec('BEGIN');
  const prepared = new Map<string, PreparedStatement>();
  try {
    for (const { sql, parameters } of statements) {
      if (!prepared.has(sql)) prepared.set(sql, database.prepare(sql));
      const statement = prepared.get(sql)!;
      if (isReadOnly && !sqlite.capi.sqlite3_stmt_readonly(statement)) {
        throw new Error('A read transaction changes nothing');
      }
      outcomes.push(execute(statement, parameters));
      hasDropped ||= /^DROP /i.test(sql);
    }
  } finally {
    for (const statement of prepared.values()) statement.finalize();
  }
  if (!isReadOnly && isLast) commit();
}

function commit(): void {
  file.database.exec('COMMIT');
  if (hasDropped) file.forgetDropped();
  hasDropped = false;
}

function execute(statement: PreparedStatement, parameters: readonly SqlValue[]): Outcome {
  const { database } = file;
  if (parameters.length !== statement.parameterCount) throw new Error('Parameters and "?" differ in number');
  if (parameters.length) statement.bind(parameters.map((value) => value ?? null));
  const before = database.changes(true);
  const names = statement.columnCount ? statement.getColumnNames() : [];
  const rows: SqlRow[] = [];
  while (statement.step()) rows.push(Object.fromEntries(names.map((name, at) => [name, statement.get(at)])));
  statement.reset();
  return { rows, rowsAffected: database.changes(true) - before };
}

function isInTransaction(): boolean {
  return !file.sqlite.capi.sqlite3_get_autocommit(file.database);
}

/** After some failures, SQLite has already rolled back. */
function rollBack(): void {
  if (isInTransaction()) file.database.exec('ROLLBACK');
}

function recoverFrom(error: unknown): void {
  try {
    if (isBroken(error)) file.setAside();
    else rollBack();
  } catch {
    // Closed, as the next transaction would otherwise commit what is left of this one. The next start ignores it.
    file.database.close();
  }
}
