import { Deferred } from '../../core/deferred.ts';
import { LOG } from '../../core/log.ts';
import { fromJson } from '../../core/utils/records.ts';
import type { MigratedStore, StoreName } from '../datastore.ts';
import { write } from './run.ts';
import { valueKey } from './values.ts';

const TAG = 'IndexedDB';

/** Settles once the rows of an earlier version are stored, or can't be had. */
export const dbMigrationDeferred: Record<MigratedStore, Deferred> & Partial<Record<StoreName, Deferred>> = {
  chat_conversations: Deferred.unheard(),
  chat_history: Deferred.unheard(),
  general_store: Deferred.unheard(),
};

/** Rows of an earlier version's store, as JSON text from the host shell. They already have this version's shape. */
export async function onMigrationData(text: string, name: StoreName, open: Promise<void>): Promise<void> {
  if (!dbMigrationDeferred[name] || dbMigrationDeferred[name].settled)
    dbMigrationDeferred[name] = Deferred.unheard();
  const wait = dbMigrationDeferred[name];
  try {
    const rows = fromJson(text);
    if (!Array.isArray(rows) || !rows.length) throw new Error('no rows');
    LOG.d(TAG, `onMigrationData -> parsedData length: ${rows.length} ${name}`);
    await open;
    await write(name, async (store) => {
      for (const row of rows) {
        await put(() => (name === 'general_store' ? putValue(store, row) : store.put(row)));
      }
    });
    LOG.d(TAG, `onMigrationData -> Transaction committed successfully for table ${name}`);
    wait.resolve();
  } catch (error) {
    LOG.e(TAG, `onMigrationData -> Error handling migration data for table ${name}: ${error}`);
    wait.reject(error);
  }
}

interface ValueRow {
  id: number;
  additionalId?: number;
  value: unknown;
}

function putValue(store: IDBObjectStore, { id, additionalId = 0, value }: ValueRow): IDBRequest {
  return store.put({ additional: additionalId, value }, valueKey(id, additionalId));
}

/** A row that is damaged, or a message that is stored already, is left out; the others still go in. */
function put(send: () => IDBRequest): Promise<void> {
  return new Promise((resolve, reject) => {
    const leaveOut = (error: unknown) => {
      LOG.w(TAG, `onMigrationData -> A row is left out: ${Object(error).name}`);
      resolve();
    };
    let request: IDBRequest;
    try {
      request = send();
    } catch (error) {
      leaveOut(error);
      return;
    }
    request.onsuccess = () => resolve();
    request.onerror = (event) => {
      if (request.error?.name !== 'ConstraintError') {
        reject(request.error);
        return;
      }
      event.preventDefault();
      event.stopPropagation();
      leaveOut(request.error);
    };
  });
}
