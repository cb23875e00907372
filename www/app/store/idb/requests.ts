/** The result of a request as a promise. Within a transaction, wait for nothing but these: it closes when idle. */
export function result<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

/** Settles when the transaction has been committed, or rejects with what aborted it. */
export function completed(transaction: IDBTransaction): Promise<void> {
  return new Promise((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error ?? new Error('The transaction was aborted'));
  });
}

/** Hands every row to `visit`, one at a time: the page stays free in between, however many there are. */
export function eachRow<Row>(
  source: IDBObjectStore | IDBIndex,
  visit: (row: Row, cursor: IDBCursorWithValue) => void,
): Promise<number> {
  return new Promise((resolve, reject) => {
    let count = 0;
    const request = source.openCursor();
    request.onerror = () => reject(request.error);
    request.onsuccess = () => {
      const cursor = request.result;
      if (!cursor) {
        resolve(count);
        return;
      }
      count++;
      try {
        visit(cursor.value, cursor);
        cursor.continue();
      } catch (error) {
        reject(error);
      }
    };
  });
}
