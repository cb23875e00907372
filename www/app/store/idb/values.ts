import type { ValueStore } from '../datastore.ts';
import { numbered } from '../rules.ts';
import { result } from './requests.ts';
import { change, read } from './run.ts';

interface ValueRow {
  additional: number;
  value: unknown;
}

export function valueKey(id: number, additionalId = 0): string {
  return `${id}:${additionalId}`;
}

/**
 * The keys of all rows of an id. The range ends at ";", which follows ":", so that id 1 doesn't get the rows of
 * id 10.
 */
function rowsOf(id: number): IDBKeyRange {
  return IDBKeyRange.bound(`${id}:0`, `${id};`, false, true);
}

/** A copy by way of JSON: what JSON cannot hold is left out, as in every other back end. */
function rowWith(additional: number, value: unknown): ValueRow {
  return JSON.parse(JSON.stringify({ additional, value }));
}

async function valueOf(id: number, additionalId?: number): Promise<unknown> {
  const row = await read('general_store', (rows) => result<ValueRow>(rows.get(valueKey(id, additionalId))));
  return row?.value;
}

async function getAllValues(id: number, _parse?: boolean, asRecord?: false): Promise<unknown[]>;
async function getAllValues(id: number, _parse: boolean, asRecord: true): Promise<Record<number, unknown>>;
async function getAllValues(id: number, _parse?: boolean, asRecord = false) {
  const rows = await read('general_store', (store) => result<ValueRow[]>(store.getAll(rowsOf(id))));
  const values: Record<number, unknown> = asRecord ? {} : [];
  for (const { additional, value } of rows) values[additional] = value;
  return values;
}

function putRows(rows: IDBObjectStore, id: number, items: object): void {
  for (const [additional, value] of numbered(items))
    rows.put(rowWith(additional, value), valueKey(id, additional));
}

export const values: ValueStore = {
  getValue: async (id, additionalId) => (await valueOf(id, additionalId)) ?? '',
  getJSONValue: async (id, additionalId) => (await valueOf(id, additionalId)) ?? null,
  getAllValues,
  setValue: (id, additionalId, value) =>
    change('general_store', (rows) => rows.put(rowWith(additionalId, value), valueKey(id, additionalId))),
  setValueArray: (id, items) => change('general_store', (rows) => putRows(rows, id, items)),
  replaceValueArray: (id, items) =>
    change('general_store', (rows) => {
      rows.delete(rowsOf(id));
      putRows(rows, id, items);
    }),
  removeValue: (id, additionalId) =>
    change('general_store', (rows) => rows.delete(valueKey(id, additionalId))),
  removeAllValues: (id) => change('general_store', (rows) => rows.delete(rowsOf(id))),
};
