import { scriptAddress } from '../../www/app/core/own-files.ts';
import type { OpenDatabase, SqlDatabase, Transact } from '../../www/app/store/sql/platform.ts';
import { Connection } from './connection.ts';
import { runTransaction } from './transaction.ts';

const ownWorker = () => new Worker(scriptAddress('sql/worker.js'), { type: 'module' });

/**
 * Gives the window the SQL store that browsers no longer have. SQLite is fetched with the first transaction. A page
 * that came over plain http from another machine has no file system for it.
 */
export function installSql(startWorker = ownWorker): void {
  if (!navigator.storage?.getDirectory || !navigator.locks) return;
  const databases = new Map<string, SqlDatabase>();
  const openDatabase: OpenDatabase = (name) => {
    if (!databases.has(name)) databases.set(name, databaseOn(new Connection(name, startWorker)));
    return databases.get(name)!;
  };
  Object.assign(globalThis, { openDatabase });
}

function databaseOn(connection: Connection): SqlDatabase {
  let last = Promise.resolve();
  const inTurn =
    (isReadOnly: boolean): Transact =>
    (body, failure, success) => {
      last = last
        .then(() => runTransaction(connection, body, isReadOnly))
        .then((error) => (error ? failure?.(error) : success?.()))
        .catch(reportError);
    };
  return { transaction: inTurn(false), readTransaction: inTurn(true) };
}
