import type { Page } from 'playwright-core';
import { decryptText } from '../www/app/core/text/openssl-aes.ts';
import { buildSettings } from '../www/start/settings.ts';

/** An encrypted text: it begins with "Salted__", in Base64. */
const ENCRYPTED = /U2FsdGVkX1[\w+/]+=*/g;

/**
 * Everything that the browser stores for the page's origin, as texts with their places: both web storages, the
 * cookies, all databases, the caches and the private files. Encrypted and sealed values are decrypted.
 */
export async function storesOf(page: Page): Promise<[place: string, content: string][]> {
  const cookies = await page.context().cookies();
  const stored = await page.evaluate(readStores);
  for (const { name, value } of cookies) stored.push([`cookie ${name}`, value]);
  const decrypted = (text: string) => decryptText(text, buildSettings.settingsPassphrase);
  return stored.map(([place, content]) => [place, content.replace(ENCRYPTED, decrypted)]);
}

/** Runs in the page. */
async function readStores(): Promise<[string, string][]> {
  const found: [string, string][] = [];
  const answer = <Value>(request: IDBRequest<Value>) =>
    new Promise<Value>((resolve, reject) => {
      request.onsuccess = () => resolve(request.result);
      request.onerror = () => reject(request.error);
    });

  async function unseal({ iv, data }: Record<string, string>): Promise<ArrayBuffer> {
    const bytes = (text = '') => Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0));
    const database = await answer(indexedDB.open('vorlund-keys'));
    const key = await answer(database.transaction('keys').objectStore('keys').get('at-rest'));
    database.close();
    return crypto.subtle.decrypt({ name: 'AES-GCM', iv: bytes(iv) }, key, bytes(data));
  }

  async function textOf(value: unknown): Promise<string> {
    if (value instanceof Blob) return value.text();
    if (value instanceof ArrayBuffer || ArrayBuffer.isView(value)) return new TextDecoder().decode(value);
    if (typeof value !== 'object' || value === null) return String(value);
    if ('sealed' in value) return textOf(await unseal(value as Record<string, string>));
    const members = value instanceof Map || value instanceof Set ? [...value] : Object.entries(value).flat();
    return (await Promise.all(members.map(textOf))).join(' ');
  }

  async function readDatabase(name: string): Promise<void> {
    const database = await answer(indexedDB.open(name));
    for (const table of database.objectStoreNames) {
      const store = database.transaction(table).objectStore(table);
      const [keys, records] = await Promise.all([answer(store.getAllKeys()), answer(store.getAll())]);
      for (const [at, key] of keys.entries())
        found.push([`${name}/${table} ${key}`, await textOf(records[at])]);
    }
    database.close();
  }

  async function readFolder(folder: FileSystemDirectoryHandle): Promise<void> {
    for await (const entry of folder.values()) {
      if (entry.kind === 'directory') await readFolder(entry);
      else found.push([`file ${entry.name}`, await textOf(await entry.getFile())]);
    }
  }

  for (const [name, storage] of Object.entries({ localStorage, sessionStorage })) {
    for (const [key, value] of Object.entries<string>(storage)) found.push([`${name} ${key}`, value]);
  }
  for (const { name } of await indexedDB.databases()) await readDatabase(name!);
  for (const name of await caches.keys()) {
    for (const response of await (await caches.open(name)).matchAll())
      found.push([`cache ${response.url}`, await response.text()]);
  }
  await readFolder(await navigator.storage.getDirectory());
  return found;
}
