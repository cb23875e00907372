import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { tryCall } from '../../core/namespace.ts';
import { showDatabaseError } from '../database-error.ts';
import { SQL_ERROR, sqlHost } from './platform.ts';
import type { SqlDatabase, SqlError, SqlResult, SqlRow, SqlTransaction, SqlValue } from './platform.ts';

export const TAG = 'datastore';

/** An SQL statement. Never log the parameters: they hold tokens and chat texts. */
export type Statement = readonly [sql: string, ...parameters: SqlValue[]];

/** Queues a statement. Statements that `then` queues belong to the same transaction. */
export type Exec = (statement: Statement, then?: (rows: SqlRow[], changed: number) => void) => void;

/** Queues the statements of a transaction. A write may run it twice, so it must not count anything or tell anybody. */
type Body = (exec: Exec) => void;

let database: SqlDatabase | undefined;
/** Whether reads and writes are allowed. Not before the data's owner is known, nor while the database is cleared. */
let isUsable = false;

export function setUsable(usable: boolean): void {
  isUsable = usable;
}

export function isOpen(): boolean {
  return isUsable;
}

export async function read(body: Body): Promise<void> {
  checkOpen();
  try {
    await transact('readTransaction', body);
  } catch (error) {
    LOG.e(TAG, 'Unable to execute the read request!');
    throw error;
  }
}

/** Settles when everything has been stored. If it rejects, nothing has been. */
export async function write(body: Body): Promise<void> {
  checkOpen();
  return writeAnyTime(body);
}

/** `write` for the steps that make the database usable in the first place. */
export async function writeAnyTime(body: Body): Promise<void> {
  try {
    await transact('transaction', body).catch((error: SqlError) => {
      if (error.code !== SQL_ERROR.QUOTA) throw error;
      LOG.e(TAG, `SQL quota failed with code :${error.code}`);
      return transact('transaction', body);
    });
  } catch (error) {
    LOG.e(TAG, 'Unable to resolve the returned promise after the transaction has been fully committed.');
    throw error;
  }
}

export async function select(...statement: Statement): Promise<SqlRow[]> {
  let found: SqlRow[] = [];
  await read((exec) => exec(statement, (rows) => (found = rows)));
  return found;
}

/** Runs statements that don't depend on each other in one transaction. */
export function change(statements: readonly Statement[]): Promise<void> {
  return write((exec) => statements.forEach((statement) => exec(statement)));
}

function checkOpen(): void {
  if (!isUsable) throw new Error('The local database is not open');
}

function transact(kind: keyof SqlDatabase, body: Body): Promise<void> {
  return new Promise((resolve, reject) => {
    if (!sqlHost.openDatabase) throw new Error('There is no SQL store');
    database ??= sqlHost.openDatabase('zamStore', '1', 'Vorlund ZAM', 65_536);
    const onFailure = ({ code, message }: SqlError) => {
      if (code === SQL_ERROR.DATABASE && isUsable) showDatabaseError();
      reject(Object.assign(new Error(message), { code }));
    };
    database[kind]((transaction) => body(execIn(transaction)), onFailure, resolve);
  });
}

function execIn(transaction: SqlTransaction): Exec {
  return ([sql, ...parameters], then) => {
    const ok = then && ((_: unknown, result: SqlResult) => then(rowsOf(result), result.rowsAffected));
    try {
      transaction.executeSql(sql, parameters, ok, (_, error) => logFailure(sql, error));
    } catch (error) {
      LOG.e(TAG, `txExec error: ${error}`);
      showDatabaseError();
      throw error;
    }
  };
}

function rowsOf({ rows }: SqlResult): SqlRow[] {
  return Array.from({ length: rows.length }, (_, index) => rows.item(index));
}

/** Answers true, as a web view's own store would otherwise go on with the transaction. */
function logFailure(sql: string, { code, message }: SqlError): true {
  const line = `sql failed: ${sql} code ${code} ${message}`;
  kivo.log(line);
  LOG.e(TAG, line);
  tryCall(kivo.logException, JSON.stringify({ sql, code, message }));
  return true;
}
