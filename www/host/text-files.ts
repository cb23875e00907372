import type { Quendar } from '../app/core/bridge/shell.ts';
import { within } from '../app/core/utils/waiting.ts';
import { answer, page } from './page.ts';

const STORE = 'texts';

/**
 * How long to wait for the browser's database, in ms. With a broken profile it may never answer. That counts as a
 * refusal, as the page would otherwise stay empty.
 */
const SILENCE = 10_000;

/** The files that could not be read. As the app doesn't know their content, this page won't overwrite them. */
const unread = new Set<string>();

/** Settles when the latest write has been done and answered. */
let lastChange = Promise.resolve();

/** Text files, stored in the browser's database: the settings are too large for its simpler stores. */
export const textFiles: Pick<Quendar, 'getText' | 'setText' | 'deleteFile'> = {
  getText(name, area) {
    const file = fileName(name, area);
    request('readonly', (store) => store.get(file)).then(
      (text) => {
        unread.delete(file);
        answer(() => page.kivo.getTextCallback(text ?? ''));
      },
      (error) => {
        console.error(`${file} could not be read`, error);
        unread.add(file);
        answer(() => page.kivo.getTextCallback(''));
      },
    );
  },
  setText(name, text, area) {
    const file = fileName(name, area);
    const written = unread.has(file)
      ? Promise.reject(new Error(`${file} holds what could not be read`))
      : request('readwrite', (store) => store.put(text, file));
    change(written, (done) => page.kivo.setTextCallback(done));
  },
  deleteFile(name, area) {
    const deleted = request('readwrite', (store) => store.delete(fileName(name, area)));
    change(deleted, (done) => page.kivo.onFilesDeleted(done));
  },
};

/** Waits for all writes. A page that ends earlier loses them. */
export async function allWritten(): Promise<void> {
  let waitedFor;
  while (waitedFor !== lastChange) {
    waitedFor = lastChange;
    await waitedFor;
    // The answer to a write may lead to the next one.
    await new Promise<void>(answer);
  }
}

const fileName = (name: string, area: string): string => `${area}/${name}`;

function change(work: Promise<unknown>, give: (done: boolean) => void): void {
  const done = work.then(
    () => true,
    (error) => {
      console.error('A text file could not be changed', error);
      return false;
    },
  );
  lastChange = Promise.all([done, lastChange]).then(
    ([changed]) =>
      new Promise((resolve) =>
        answer(() => {
          resolve();
          give(changed);
        }),
      ),
  );
}

/** Opens the database for each request, since a browser may close a connection that is hours old. */
async function request<Value>(
  mode: IDBTransactionMode,
  ask: (store: IDBObjectStore) => IDBRequest<Value>,
): Promise<Value> {
  const database = await within(SILENCE, openDatabase());
  try {
    return await new Promise<Value>((resolve, reject) => {
      const transaction = database.transaction(STORE, mode);
      const asked = ask(transaction.objectStore(STORE));
      transaction.oncomplete = () => resolve(asked.result);
      transaction.onabort = () => reject(transaction.error);
    });
  } finally {
    database.close();
  }
}

function openDatabase(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const opening = indexedDB.open('host', 1);
    opening.onupgradeneeded = () => opening.result.createObjectStore(STORE);
    opening.onsuccess = () => resolve(opening.result);
    opening.onerror = () => reject(opening.error);
  });
}
