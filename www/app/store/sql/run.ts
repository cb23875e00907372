import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { tryCall } from '../../core/namespace.ts';
import { showDatabaseError } from '../database-error.ts';
import { SQL_ERROR, sqlHost } from './platform.ts';
import type { SqlDatabase, SqlError, SqlResult, SqlRow, SqlTransaction, SqlValue } from './platform.ts';

export const TAG = 'datastore';

/** The parameters hold tokens and chat texts: they never stand in a log. */
export type Statement = readonly [sql: string, ...parameters: SqlValue[]];

/** Queues a statement. What `then` queues belongs to the same transaction. */
export type Exec = (statement: Statement, then?: (rows: SqlRow[], changed: number) => void) => void;

/** The statements of a transaction. A write's may be run twice, so it counts nothing and tells nobody. */
type Body = (exec: Exec) => void;

let database: SqlDatabase | undefined;
/** False until a start has settled whose data these are, and again while it empties them. */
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

/** Settles when everything has been stored, or nothing. */
export async function write(body: Body): Promise<void> {
  checkOpen();
  return writeAnyTime(body);
}

/** As `write`, for what makes the database usable in the first place. */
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

/** One transaction of statements that don't depend on each other. */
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

/** A web view's own store goes on with the transaction unless it is answered true. */
function logFailure(sql: string, { code, message }: SqlError): true {
  const line = `sql failed: ${sql} code ${code} ${message}`;
  kivo.log(line);
  LOG.e(TAG, line);
  tryCall(kivo.logException, JSON.stringify({ sql, code, message }));
  return true;
}
