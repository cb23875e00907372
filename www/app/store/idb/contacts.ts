import { LOG } from '../../core/log.ts';
import { nullFunc } from '../../core/namespace.ts';
import {
  fullContact,
  handOut,
  rowsFrom,
  rowsToStore,
  type ContactTable,
  type StoredContact,
} from '../contacts/rows.ts';
import type { ContactFull, ContactLite } from '../contacts/types.ts';
import type { ContactStore, LoadContacts } from '../datastore.ts';
import { result } from './requests.ts';
import { empty, one, putAll, remove } from './rows.ts';
import { read, write } from './run.ts';

/** So many are read at a time: the page stays free between two batches. Chromium takes longer over larger ones. */
const BATCH = 100;

export const contacts: ContactStore = {
  loadContacts: loader('corp_contacts'),
  loadContact: (id, onFull) => loadOne('corp_contacts', id, onFull),
  clearContacts: async (keep = false) => {
    if (!keep) await empty('corp_contacts');
  },
  deleteContacts: (ids) => remove('corp_contacts', ids),
  updateContacts: (...given: Parameters<typeof rowsToStore>) =>
    putAll('corp_contacts', rowsToStore(...given)),
  updateLiteContacts,

  loadDeviceContacts: loader('device_contacts'),
  loadDeviceContact: (id, onFull) => loadOne('device_contacts', id, onFull),
  clearDeviceContacts: () => empty('device_contacts'),
  deleteDeviceContacts: (ids) => remove('device_contacts', ids),
  updateDeviceContacts: (full, lite) => putAll('device_contacts', rowsFrom(full, lite)),
};

function loader(table: ContactTable): LoadContacts {
  return async (...callbacks) => {
    const start = performance.now();
    let count = 0;
    for await (const batch of batchesOf(table)) {
      for (const row of batch) handOut(row, callbacks);
      count += batch.length;
    }
    const seconds = (performance.now() - start) / 1000;
    LOG.d('IndexedDB', `scan of ${table} ended after ${seconds.toFixed(2)} s with ${count} rows`);
  };
}

/** A transaction each, so that the rest of the start gets its turns. The next is fetched while one is taken in. */
async function* batchesOf(table: ContactTable): AsyncGenerator<StoredContact[]> {
  const after = (last?: StoredContact) =>
    read(table, (rows) =>
      result<StoredContact[]>(rows.getAll(last && IDBKeyRange.lowerBound(last.id, true), BATCH)),
    );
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
  const row = await one<StoredContact>(table, id);
  if (row) onFull(fullContact(row));
}

function updateLiteContacts(lite: readonly ContactLite[]): Promise<void> {
  return write('corp_contacts', async (rows) => {
    const update = async (liteContact: ContactLite) => {
      const row = await result<StoredContact | undefined>(rows.get(liteContact.id));
      if (row) rows.put({ id: row.id, value: fullContact(row), liteContact });
    };
    await Promise.all(lite.map(update));
  });
}
