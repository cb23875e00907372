import { build } from '../../core/build.ts';
import { LOG } from '../../core/log.ts';
import { NO_STORAGE } from '../starts.ts';
import { fits, upgrade } from './schema.ts';

const TAG = 'IndexedDB';
const NAME = 'vorlund';
const VERSION = 5;

/** How long the browser may take to open the database, in ms. With a broken profile it may never answer. */
const SILENCE = 10_000;

/** How often a run of the app tries to delete a database, and how long it waits for other windows, in ms. */
const DELETIONS = 5;
const BLOCKED = 5000;

const heldElsewhere = new Error('Another window keeps the database from opening');

/**
 * Whether this run has already replaced a later version's database. If there is another one, something keeps creating
 * it.
 */
let replaced = false;

/**
 * Opens the database. A later version's database is used as it is, since it may hold the only copy of chats. It is
 * replaced only if its stores are incompatible.
 */
export async function openDatabase(): Promise<IDBDatabase> {
  try {
    return await openOnce(VERSION).catch(openNewer);
  } catch (error) {
    // Any other error comes from the browser's settings: the login page tells the user.
    if (!isNewer(error)) throw build.browser && error !== heldElsewhere ? NO_STORAGE : error;
    if (replaced) {
      LOG.d(TAG, 'Version error, already tried deleting datastore.');
      throw error;
    }
    replaced = true;
    LOG.d(TAG, 'Version error, deleting datastore and retrying.');
    if (!(await deleteDatabase())) throw error;
    return openDatabase();
  }
}

/** Deletes the database, and answers whether it is gone or never was there. */
export async function deleteDatabase(): Promise<boolean> {
  for (let attempt = 0; attempt < DELETIONS; attempt++) {
    try {
      await deleteOnce();
      LOG.d(TAG, 'successfully deleted datastore');
      return true;
    } catch (error) {
      LOG.d(TAG, `error deleting datastore: ${error}`);
    }
  }
  LOG.d(TAG, 'exceeded maximum deletion count');
  return false;
}

async function openNewer(error: unknown): Promise<IDBDatabase> {
  if (!isNewer(error)) throw error;
  const database = await openOnce();
  if (fits(database)) return database;
  database.close();
  throw error;
}

function isNewer(error: unknown): boolean {
  return error instanceof DOMException && error.name === 'VersionError';
}

function openOnce(version?: number): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(NAME, version);
    let isGivenUp = false;
    const giveUp = (error: Error) => {
      clearTimeout(timer);
      isGivenUp = true;
      LOG.e(TAG, `Not opened: ${error}`);
      reject(error);
    };
    const timer = setTimeout(giveUp, SILENCE, new Error('The browser gives no answer'));
    request.onupgradeneeded = (event) => {
      clearTimeout(timer);
      upgrade(request.result, event);
    };
    request.onblocked = () => giveUp(heldElsewhere);
    request.onerror = () => {
      clearTimeout(timer);
      LOG.e(TAG, `Open error ${request.error}`);
      reject(request.error);
    };
    request.onsuccess = () => {
      clearTimeout(timer);
      LOG.d(TAG, 'database opened');
      // The caller has given up waiting and will never close it.
      if (isGivenUp) request.result.close();
      else resolve(request.result);
    };
  });
}

/** Rejects when another window doesn't close the database although it is asked to. */
function deleteOnce(): Promise<void> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.deleteDatabase(NAME);
    request.onblocked = () => setTimeout(() => reject(new Error('blocked by another window')), BLOCKED);
    request.onsuccess = () => resolve();
    request.onerror = () => reject(request.error);
  });
}
