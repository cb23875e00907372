import { LOG } from '../../core/log.ts';
import { settings } from '../../core/settings/tree.ts';
import { fullContact, handOut, rowsFrom, rowsToStore, WITH_LITE } from '../contacts/rows.ts';
import type { ContactTable, StoredContact } from '../contacts/rows.ts';
import type { ContactFull, ContactLite } from '../contacts/types.ts';
import type { ContactStore, LoadContacts } from '../datastore.ts';
import { asKey, eachRow, empty, one, parsedRecord, putAll, remove } from './rows.ts';
import { change, TAG } from './run.ts';

export const contacts: ContactStore = {
  loadContacts(onFull, onLite) {
    const hasLite = (settings.databaseVersions?.corp_contacts ?? 0) >= WITH_LITE;
    return load('corp_contacts', onFull, hasLite ? onLite : undefined);
  },
  loadContact: (id, onFull) => loadOne('corp_contacts', id, onFull),
  clearContacts: async (keep = false) => {
    if (!keep) await empty('corp_contacts');
  },
  deleteContacts: (ids) => remove('corp_contacts', ids),
  updateContacts: (...given: Parameters<typeof rowsToStore>) => put('corp_contacts', rowsToStore(...given)),
  async updateLiteContacts(lite) {
    const sql = 'UPDATE corp_contacts SET liteContact=? WHERE id=?';
    await change(lite.map((contact) => [sql, JSON.stringify(contact), asKey(contact.id)]));
  },

  loadDeviceContacts(onFull, onLite) {
    if (!onLite) return load('device_contacts', onFull);
    return eachRow('device_contacts', ({ liteContact }) => {
      for (const contact of parsedRecord<ContactLite>('device_contacts', liteContact)) onLite(contact);
    });
  },
  loadDeviceContact: (id, onFull) => loadOne('device_contacts', id, onFull),
  clearDeviceContacts: () => empty('device_contacts'),
  deleteDeviceContacts: (ids) => remove('device_contacts', ids),
  updateDeviceContacts: (full, lite) => put('device_contacts', rowsFrom(full, lite)),
};

/** A contact whose lite record is broken is made ready again from the full one. */
async function load(table: ContactTable, ...callbacks: Parameters<LoadContacts>): Promise<void> {
  const [, onLite] = callbacks;
  let count = 0;
  await eachRow(table, (row) => {
    const [value] = parsedRecord<ContactFull>(table, row.value);
    if (!value) return;
    const [liteContact] = onLite ? parsedRecord<ContactLite>(table, row.liteContact) : [];
    handOut(liteContact ? { id: row.id, value, liteContact } : value, callbacks);
    count++;
  });
  LOG.d(TAG, `loadContacts() ${count} ${onLite ? 'lite' : 'complete'} contacts of ${table}`);
}

async function loadOne(
  table: ContactTable,
  id: string,
  onFull: (contact?: ContactFull) => void,
): Promise<void> {
  const [contact] = parsedRecord<ContactFull>(table, (await one(table, id))?.value);
  onFull(contact);
}

async function put(table: ContactTable, stored: readonly StoredContact[]): Promise<void> {
  const rows = stored.map((row) => ({
    id: row.id,
    value: JSON.stringify(fullContact(row)),
    liteContact: row.liteContact ? JSON.stringify(row.liteContact) : '',
  }));
  await putAll(table, rows);
}
