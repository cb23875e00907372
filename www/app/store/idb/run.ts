import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { tryCall } from '../../core/namespace.ts';
import { showDatabaseError, showDatabaseFull } from '../database-error.ts';
import type { StoreName } from '../datastore.ts';
import { completed } from './requests.ts';

type Work<T> = (store: IDBObjectStore) => T | Promise<T>;

/** The open database; null until it may be used, and again while it is being emptied. */
let database: IDBDatabase | null = null;

export function setDatabase(open: IDBDatabase | null): void {
  database = open;
}

/** Runs `work` in one transaction and gives its result. */
export function read<T>(name: StoreName, work: Work<T>): Promise<T> {
  return transact(database, [name], 'readonly', (transaction) => work(transaction.objectStore(name)));
}

/**
 * Runs `work` in one transaction and gives its result once everything has been stored. If it rejects, nothing has
 * been.
 */
export function write<T>(name: StoreName, work: Work<T>): Promise<T> {
  return transact(database, [name], 'readwrite', (transaction) => work(transaction.objectStore(name)));
}

/** `write` without a result. */
export async function change(name: StoreName, work: Work<unknown>): Promise<void> {
  await write(name, work);
}

/** `write` with several stores at once. */
export function writeAll<T>(
  names: readonly StoreName[],
  work: (transaction: IDBTransaction) => T | Promise<T>,
): Promise<T> {
  return transact(database, names, 'readwrite', work);
}

/** Runs `work` in one transaction. It may wait for its own requests and for nothing else. */
export async function transact<T>(
  open: IDBDatabase | null,
  names: readonly StoreName[],
  mode: IDBTransactionMode,
  work: (transaction: IDBTransaction) => T | Promise<T>,
): Promise<T> {
  if (!open) throw new Error('The local database is not open');
  let transaction: IDBTransaction | undefined;
  try {
    transaction = open.transaction(names, mode);
    const end = completed(transaction);
    // No unhandled rejection: `end` is awaited below, and when `work` fails first, its error says more.
    end.catch(() => {});
    const outcome = await work(transaction);
    await end;
    return outcome;
  } catch (error) {
    const reason = transaction?.error ?? error;
    report(names, reason);
    abort(transaction);
    throw reason;
  }
}

function abort(transaction?: IDBTransaction): void {
  try {
    transaction?.abort();
  } catch {
    // The transaction has ended already.
  }
}

function report(names: readonly StoreName[], reason: unknown): void {
  LOG.e('IndexedDB', `Transaction on ${names} aborted: ${reason}`);
  tryCall(kivo.logException, JSON.stringify({ names, reason: String(reason) }));
  const { name } = Object(reason) as Partial<Error>;
  // The browser has closed the connection while the app is running.
  if (name === 'InvalidStateError') showDatabaseError();
  if (name === 'QuotaExceededError') showDatabaseFull();
}
