import type { StoreName } from '../datastore.ts';
import type { KeyedRows } from '../token-store.ts';
import { result } from './requests.ts';
import { change, read } from './run.ts';

/** The common operations on one store, for the tables of operations that are made of little else. */

export function all<Row>(name: StoreName): Promise<Row[]> {
  return read(name, (rows) => result<Row[]>(rows.getAll()));
}

export function one<Row>(name: StoreName, key: IDBValidKey): Promise<Row | undefined> {
  return read(name, (rows) => result<Row | undefined>(rows.get(key)));
}

/** `key` is for stores whose rows do not hold it. */
export function put(name: StoreName, row: unknown, key?: IDBValidKey): Promise<void> {
  return change(name, (rows) => rows.put(row, key));
}

export function putAll(name: StoreName, rows: readonly unknown[]): Promise<void> {
  return change(name, (store) => {
    for (const row of rows) store.put(row);
  });
}

export function replaceAll(name: StoreName, rows: readonly unknown[]): Promise<void> {
  return change(name, (store) => {
    store.clear();
    for (const row of rows) store.put(row);
  });
}

export function remove(name: StoreName, keys: readonly IDBValidKey[]): Promise<void> {
  return change(name, (rows) => {
    for (const key of keys) rows.delete(key);
  });
}

export function empty(name: StoreName): Promise<void> {
  return change(name, (rows) => rows.clear());
}

export const keyedRows: KeyedRows = { all, put, replaceAll, remove, empty };
