import { LOG } from '../../core/log.ts';
import type { StoreName } from '../datastore.ts';
import { currentOwner, type Owner } from '../../server/settings/owner.ts';
import { result } from './requests.ts';
import { transact } from './run.ts';

const TAG = 'IndexedDB';
const ATTEMPTS = 4;

/** The key of the owner's record. It can't meet another key of the store: those are made of two numbers. */
const OWNER_KEY = 'owner';

/** Whose data the database holds; undefined in databases of earlier versions. */
export function storedOwner(database: IDBDatabase): Promise<Owner | undefined> {
  return transact(database, ['general_store'], 'readonly', async (transaction) => {
    const row = await result(transaction.objectStore('general_store').get(OWNER_KEY));
    return row?.value;
  });
}

export function storeOwner(database: IDBDatabase): Promise<void> {
  return transact(database, ['general_store'], 'readwrite', putOwner);
}

export function storesOf(database: IDBDatabase): StoreName[] {
  return [...database.objectStoreNames] as StoreName[];
}

/**
 * Empties the stores in one transaction: a crash on the way leaves no mixture, least of all one user's data under
 * another's name. Answers whether it worked.
 */
export async function clear(database: IDBDatabase, names: readonly StoreName[]): Promise<boolean> {
  LOG.i(TAG, `clean -> clearing stores: ${names}`);
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    try {
      await transact(database, names, 'readwrite', (transaction) => {
        for (const name of names) transaction.objectStore(name).clear();
        if (names.includes('general_store')) putOwner(transaction);
      });
      return true;
    } catch {
      LOG.e(TAG, `clean << ${names} failed to clear`);
    }
  }
  return false;
}

function putOwner(transaction: IDBTransaction): void {
  const value = currentOwner();
  if (value) transaction.objectStore('general_store').put({ additional: 0, value }, OWNER_KEY);
}
