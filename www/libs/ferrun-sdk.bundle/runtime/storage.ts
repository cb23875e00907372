/** A store for texts. */
export interface StorageAsync {
  getItem(key: string): Promise<string | null | undefined>;
  setItem(key: string, value: string): Promise<unknown>;
  removeItem(key: string): Promise<unknown>;
}

/** A store that may answer at once or later, and may throw. */
export interface AnyStorage {
  getItem(key: string): string | null | undefined | Promise<string | null | undefined>;
  setItem(key: string, value: string): unknown;
  removeItem(key: string): unknown;
}

/** Wraps any store, so that it always answers with a promise. Errors become rejections. */
export class StorageService implements StorageAsync {
  store: AnyStorage;

  constructor(store: AnyStorage) {
    this.store = store;
  }

  getItem = async (key: string) => this.store.getItem(key);
  setItem = async (key: string, value: string) => this.store.setItem(key, value);
  removeItem = async (key: string) => this.store.removeItem(key);
}

const mark = 'sealed:';

/**
 * A web store whose values only this browser profile can read. A value from before they were sealed can still be
 * read, and is then sealed. Without the browser's cryptography, as in a page over plain http, values are only
 * kept until the page ends.
 */
export class SealedStore implements AnyStorage {
  #store: Storage;
  #held = new Map<string, string>();
  #key?: Promise<CryptoKey | undefined>;

  constructor(store: Storage) {
    this.#store = store;
  }

  async getItem(key: string): Promise<string | undefined> {
    const kept = this.#store.getItem(key);
    if (kept === null) return this.#held.get(key);
    if (!kept.startsWith(mark)) {
      await this.setItem(key, kept);
      return kept;
    }
    const [iv, sealed] = kept.slice(mark.length).split('.').map(fromBase64);
    const sealingKey = await this.#sealingKey();
    // A value whose key is lost counts as missing.
    if (!sealingKey || !iv || !sealed) return undefined;
    const opened = crypto.subtle.decrypt({ name: 'AES-GCM', iv }, sealingKey, sealed);
    return opened.then(
      (bytes) => new TextDecoder().decode(bytes),
      () => undefined,
    );
  }

  async setItem(key: string, value: string): Promise<void> {
    const sealingKey = await this.#sealingKey();
    if (!sealingKey) {
      this.#held.set(key, value);
      this.#store.removeItem(key);
      return;
    }
    const iv = crypto.getRandomValues(new Uint8Array(12));
    const sealed = await crypto.subtle.encrypt(
      { name: 'AES-GCM', iv },
      sealingKey,
      new TextEncoder().encode(value),
    );
    this.#store.setItem(key, `${mark}${toBase64(iv)}.${toBase64(new Uint8Array(sealed))}`);
  }

  async removeItem(key: string): Promise<void> {
    this.#held.delete(key);
    this.#store.removeItem(key);
  }

  #sealingKey(): Promise<CryptoKey | undefined> {
    this.#key ??= profileKey().catch(() => undefined);
    return this.#key;
  }
}

/** The profile's key, made once. The browser uses it for the page, but no script can read it. */
async function profileKey(): Promise<CryptoKey> {
  const made = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
    'encrypt',
    'decrypt',
  ]);
  const opening = indexedDB.open('@vorlund/keys', 1);
  opening.onupgradeneeded = () => opening.result.createObjectStore('keys');
  const database = await answerOf(opening);
  // In one transaction: otherwise, two windows that start together would each have a key of their own.
  const keys = database.transaction('keys', 'readwrite').objectStore('keys');
  const kept = (await answerOf(keys.get('token'))) as CryptoKey | undefined;
  if (!kept) await answerOf(keys.put(made, 'token'));
  database.close();
  return kept ?? made;
}

const answerOf = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

const toBase64 = (bytes: Uint8Array): string =>
  btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''));

const fromBase64 = (text: string): Uint8Array<ArrayBuffer> =>
  Uint8Array.from(atob(text), (char) => char.charCodeAt(0));
