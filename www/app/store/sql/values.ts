import { reportException } from '../../core/namespace.ts';
import type { ValueStore } from '../datastore.ts';
import { numbered } from '../rules.ts';
import type { SqlValue } from './platform.ts';
import { deletion, one, putAll, replacements, type Row } from './rows.ts';
import { change, select } from './run.ts';
import { fromJson } from '../../core/utils/records.ts';

/** Records and lists are kept as JSON text, all else as it is. */
export function valueRow(id: number, additionalId: number, value: unknown): Row {
  return { id, additionalId, value: typeof value === 'object' ? JSON.stringify(value) : (value as SqlValue) };
}

async function getValue(id: number, additionalId = 0): Promise<any> {
  return (await one('general_store', id, additionalId))?.value ?? '';
}

async function getAllValues(id: number, parse?: boolean, asRecord?: false): Promise<unknown[]>;
async function getAllValues(id: number, parse: boolean, asRecord: true): Promise<Record<number, unknown>>;
async function getAllValues(id: number, parse = false, asRecord = false) {
  const rows = await select('SELECT additionalId, value FROM general_store WHERE id=?', id);
  const values: Record<number, unknown> = asRecord ? {} : [];
  for (const { additionalId, value } of rows) values[additionalId] = parse ? parseOrNull(value) : value;
  return values;
}

function parseOrNull(text: string): unknown {
  try {
    return parseValue(text);
  } catch (error) {
    reportException(error);
    return null;
  }
}

function parseValue(text: string): unknown {
  const value = fromJson(text);
  if (value === undefined) throw new SyntaxError('A stored value is no JSON');
  return value;
}

async function replaceValueArray(id: number, items: object): Promise<void> {
  const rows = numbered(items).map(([additionalId, value]) => valueRow(id, additionalId, value));
  await change([['DELETE FROM general_store WHERE id=?', id], ...replacements('general_store', rows)]);
}

export const values: ValueStore = {
  getValue,
  async getJSONValue(id, additionalId) {
    const text = await getValue(id, additionalId);
    return text === '' ? null : parseValue(text);
  },
  getAllValues,
  setValue: async (id, additionalId, value) => putAll('general_store', [valueRow(id, additionalId, value)]),
  setValueArray: replaceValueArray,
  replaceValueArray,
  removeValue: (id, additionalId = 0) => change([deletion('general_store', id, additionalId)]),
  removeAllValues: (id) => replaceValueArray(id, []),
};
