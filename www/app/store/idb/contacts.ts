import { pick } from 'es-toolkit';
import { LOG } from '../../core/log.ts';
import { nullFunc } from '../../core/namespace.ts';
import {
  fullContact,
  handOut,
  isCurrent,
  rowsFrom,
  rowsToStore,
  type ContactTable,
  type StoredContact,
} from '../contacts/rows.ts';
import type { ContactFull, ContactLite, ContactRow } from '../contacts/types.ts';
import type { ContactStore, LoadContacts } from '../datastore.ts';
import { result } from './requests.ts';
import { empty, putAll, remove } from './rows.ts';
import { change, read, write } from './run.ts';

/**
 * The number of contacts that are read at a time: the page stays free between two batches. Chromium is slower
 * with larger ones.
 */
const BATCH = 100;

/**
 * Full records have rows of their own, as a start needs only the lite ones. Their keys are arrays, which sort after all
 * texts. Rows of earlier versions, and those with an outdated lite record, hold both.
 */
type Row = TextRow | FullRow;
type TextRow = StoredContact | LiteRow;
type LiteRow = Pick<ContactRow, 'id' | 'liteContact'> & { value?: undefined };
interface FullRow {
  id: [string];
  value: ContactFull;
}

/** Bounds for key ranges: after all keys that are texts, and after all keys. */
const AFTER_TEXTS: IDBValidKey = [];
const AFTER_ALL: IDBValidKey = [[]];

const DERIVED = ['ferrunGuid', 'departmentName'] as const;

const isFull = (row: Row): row is FullRow => Array.isArray(row.id);
const isWhole = (row: TextRow): row is StoredContact => !row.liteContact || Boolean(row.value);

export const contacts: ContactStore = {
  loadContacts: loader('corp_contacts'),
  loadContact: (id, onFull) => loadOne('corp_contacts', id, onFull),
  clearContacts: async (keep = false) => {
    if (!keep) await empty('corp_contacts');
  },
  deleteContacts: (ids) =>
    remove(
      'corp_contacts',
      ids.flatMap((id) => [id, [id]]),
    ),
  updateContacts: (...given: Parameters<typeof rowsToStore>) =>
    change('corp_contacts', (rows) => rowsToStore(...given).forEach((contact) => put(rows, contact))),
  updateLiteContacts,

  loadDeviceContacts: loader('device_contacts'),
  loadDeviceContact: (id, onFull) => loadOne('device_contacts', id, onFull),
  clearDeviceContacts: () => empty('device_contacts'),
  deleteDeviceContacts: (ids) => remove('device_contacts', ids),
  updateDeviceContacts: (full, lite) => putAll('device_contacts', rowsFrom(full, lite)),
};

function put(rows: IDBObjectStore, contact: StoredContact): void {
  const { id, liteContact } = contact;
  if (liteContact && contact.value && isCurrent(contact)) {
    rows.put({ id, liteContact });
    rows.put({ id: [id], value: contact.value });
  } else {
    rows.put(contact);
    rows.delete([id]);
  }
}

function loader(table: ContactTable): LoadContacts {
  return async (...callbacks) => {
    const start = performance.now();
    let count = 0;
    for await (const batch of batchesOf(table, callbacks[1] ? AFTER_TEXTS : AFTER_ALL)) {
      for (const row of batch) take(row, callbacks);
      count += batch.length;
    }
    const seconds = (performance.now() - start) / 1000;
    LOG.d('IndexedDB', `scan of ${table} ended after ${seconds.toFixed(2)} s with ${count} rows`);
  };
}

function take(row: Row, callbacks: Parameters<LoadContacts>): void {
  const [onFull, onLite] = callbacks;
  if (isFull(row)) onFull(row.value);
  else if (isWhole(row)) handOut(row, callbacks);
  else onLite?.(row.liteContact);
}

/**
 * Reads the rows before the key `end` in batches, each in a transaction of its own, so that the rest of the start
 * gets its turns. The next batch is fetched while one is taken in.
 */
async function* batchesOf(table: ContactTable, end: IDBValidKey): AsyncGenerator<Row[]> {
  const after = (last?: Row) => {
    const range = last ? IDBKeyRange.bound(last.id, end, true, true) : IDBKeyRange.upperBound(end, true);
    return read(table, (rows) => result<Row[]>(rows.getAll(range, BATCH)));
  };
  let batch = await after();
  while (batch.length === BATCH) {
    const next = after(batch.at(-1));
    next.catch(nullFunc);
    yield batch;
    batch = await next;
  }
  yield batch;
}

async function loadOne(
  table: ContactTable,
  id: string,
  onFull: (contact: ContactFull) => void,
): Promise<void> {
  const contact = await read(table, async (rows) => {
    const row = await result<TextRow | undefined>(rows.get(id));
    // Another window with an older version of the app stores both records in one row, which is then newer.
    if (!row || isWhole(row)) return row && fullContact(row);
    return (await result<FullRow | undefined>(rows.get([id])))?.value;
  });
  if (contact) onFull(contact);
}

function updateLiteContacts(lite: readonly ContactLite[]): Promise<void> {
  return write('corp_contacts', async (rows) => {
    const update = async (liteContact: ContactLite) => {
      const { id } = liteContact;
      const row = await result<TextRow | undefined>(rows.get(id));
      if (!row) return;
      if (isWhole(row)) put(rows, { id, value: fullContact(row), liteContact });
      // Fields from the full record are replaced even if the new one lacks them, such as the cloud id of a user who has
      // left the cloud.
      else rows.put({ id, liteContact: { ...pick(row.liteContact, DERIVED), ...liteContact } });
    };
    await Promise.all(lite.map(update));
  });
}
