import { LOG } from '../../core/log.ts';
import { nullFunc } from '../../core/namespace.ts';
import type { StoreName } from '../datastore.ts';
import type { KeyedRows } from '../token-store.ts';
import type { SqlRow, SqlValue } from './platform.ts';
import { change, read, select, TAG, type Statement } from './run.ts';
import { tables } from './schema.ts';
import { fromJson } from '../../core/utils/records.ts';

// The common operations on one table. Only names from the schema become part of a statement; all else is a
// parameter.

export type Row = Record<string, SqlValue>;

/** The number of rows that are handed over at a time: the page stays free in between, however many there are. */
const PIECE = 500;

/** Turns a number that serves as a key into text. SQLite's own conversion gives other digits. */
export function asKey(value: SqlValue): SqlValue {
  return typeof value === 'number' ? String(value) : value;
}

/** The value as its column keeps it. A table of an earlier version may have no types, and then converts nothing. */
function asKept(name: StoreName, column: string, value: SqlValue): SqlValue {
  return tables[name].columns[column] === 'TEXT' ? asKey(value) : value;
}

export function insertion(name: StoreName, row: Row): Statement {
  const names = Object.keys(tables[name].columns);
  const values = names.map((column) => asKept(name, column, row[column]));
  return [`INSERT INTO ${name} (${names.join(', ')}) VALUES (${names.map(() => '?').join()})`, ...values];
}

export function deletion(name: StoreName, ...key: SqlValue[]): Statement {
  return [`DELETE FROM ${name} WHERE ${byKey(name)}`, ...keyParts(name, key)];
}

/** The statements that replace rows: a delete and an insert, since the table of an earlier version may have no key. */
export function replacements(name: StoreName, rows: readonly Row[]): Statement[] {
  const { key } = tables[name];
  return rows.flatMap((row) => [deletion(name, ...key.map((column) => row[column])), insertion(name, row)]);
}

function byKey(name: StoreName): string {
  return tables[name].key.map((column) => `${column}=?`).join(' AND ');
}

function keyParts(name: StoreName, key: readonly SqlValue[]): SqlValue[] {
  return tables[name].key.map((column, place) => asKept(name, column, key[place]));
}

export function all(name: StoreName): Promise<SqlRow[]> {
  return select(`SELECT * FROM ${name}`);
}

export async function one(name: StoreName, ...key: SqlValue[]): Promise<SqlRow | undefined> {
  const [row] = await select(`SELECT * FROM ${name} WHERE ${byKey(name)}`, ...keyParts(name, key));
  return row;
}

/** Hands every row to `visit`, in the order in which they were stored. */
export async function eachRow(name: StoreName, visit: (row: SqlRow) => void): Promise<void> {
  const sql = `SELECT rowid AS place, * FROM ${name} WHERE rowid>? ORDER BY rowid LIMIT ${PIECE}`;
  let visited = Promise.resolve();
  await read(function next(exec, after = -1) {
    exec([sql, after], (rows) => {
      // Visited a moment later, while the store reads the next piece.
      visited = visited.then(() => rows.forEach((row) => visit(row)));
      visited.catch(nullFunc);
      if (rows.length === PIECE) next(exec, rows.at(-1)!.place);
    });
  });
  await visited;
}

export function putAll(name: StoreName, rows: readonly Row[]): Promise<void> {
  return change(replacements(name, rows));
}

export function replaceAll(name: StoreName, rows: readonly Row[]): Promise<void> {
  return change([[`DELETE FROM ${name}`], ...replacements(name, rows)]);
}

export function remove(name: StoreName, keys: readonly SqlValue[]): Promise<void> {
  return change(keys.map((key) => deletion(name, key)));
}

export function empty(name: StoreName): Promise<void> {
  return replaceAll(name, []);
}

/**
 * Parses a column's JSON text and gives the value as a list of one. If it is broken, the list is empty, so that
 * the other rows still load.
 */
export function parsed<Value = unknown>(name: StoreName, text: string | null | undefined): Value[] {
  if (!text) return [];
  const value = fromJson(text);
  if (value !== undefined) return [value as Value];
  LOG.e(TAG, `A row of ${name} holds no JSON and is left out`);
  return [];
}

/** `parsed` for records: any other value counts as broken. */
export function parsedRecord<Value = any>(name: StoreName, text: string | null | undefined): Value[] {
  return parsed<Value>(name, text).filter((value) => Object(value) === value);
}

export const keyedRows: KeyedRows = {
  async all(name) {
    const rows = await all(name);
    return rows.flatMap(({ key, value: text }) => parsed(name, text).map((value) => ({ key, value })));
  },
  put: (name, row) => putAll(name, [asText(row)]),
  replaceAll: (name, rows) => replaceAll(name, rows.map(asText)),
  remove,
  empty,
};

function asText({ key, value }: { key: string; value: unknown }): Row {
  return { key, value: JSON.stringify(value) };
}
