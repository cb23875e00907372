import { gcm } from '@noble/ciphers/aes.js';
import { LOG } from '../core/log.ts';
import { convertBase64StringToBinary, toBase64 } from '../core/text/bytes.ts';
import { completed, result } from './idb/requests.ts';

/** A value that only this installation can read. Its bytes are texts in Base64, so that it survives as JSON. */
interface Sealed {
  sealed: 1;
  iv: string;
  data: string;
}

/**
 * A key that can't leave the browser's key store. Pages that came over plain http from another machine, as in
 * development, have no such store. There, the key is stored beside the values, which only hides them from a glance at
 * the database.
 */
type Key = CryptoKey | Uint8Array<ArrayBuffer>;

/** A database of its own: whoever copies or inspects the one with the data doesn't get the key with it. */
const KEY_DATABASE = 'vorlund-keys';
const KEY_STORE = 'keys';
const KEY_NAME = 'at-rest';

let key: Promise<Key> | null = null;

export async function seal(value: unknown): Promise<Sealed> {
  const iv = crypto.getRandomValues(new Uint8Array(12));
  const data = await encrypt(await loadKey(), iv, new TextEncoder().encode(JSON.stringify(value ?? null)));
  return { sealed: 1, iv: toBase64(iv), data: toBase64(data) };
}

/** Values that earlier versions stored in the clear come back as they are, unreadable ones as null. */
export async function unseal(stored: any): Promise<any> {
  if (stored?.sealed !== 1) return stored;
  try {
    const data = await decrypt(await loadKey(), fromBase64(stored.iv), fromBase64(stored.data));
    return JSON.parse(new TextDecoder().decode(data));
  } catch (error) {
    LOG.w('database', `A sealed value cannot be read and counts as absent: ${error}`);
    return null;
  }
}

async function encrypt(secret: Key, iv: Uint8Array<ArrayBuffer>, data: Uint8Array<ArrayBuffer>) {
  if (secret instanceof Uint8Array) return gcm(secret, iv).encrypt(data);
  return new Uint8Array(await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, secret, data));
}

async function decrypt(secret: Key, iv: Uint8Array<ArrayBuffer>, data: Uint8Array<ArrayBuffer>) {
  if (secret instanceof Uint8Array) return gcm(secret, iv).decrypt(data);
  return new Uint8Array(await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, secret, data));
}

function loadKey(): Promise<Key> {
  key ??= storedKey().catch((error) => {
    key = null;
    throw error;
  });
  return key;
}

async function storedKey(): Promise<Key> {
  const opening = indexedDB.open(KEY_DATABASE, 1);
  opening.onupgradeneeded = () => opening.result.createObjectStore(KEY_STORE);
  const database = await result(opening);
  try {
    const fresh = await newKey();
    const transaction = database.transaction(KEY_STORE, 'readwrite');
    const keys = transaction.objectStore(KEY_STORE);
    // Another window may have stored a key first: that one counts.
    const stored: Key | undefined = await result(keys.get(KEY_NAME));
    if (!stored) keys.put(fresh, KEY_NAME);
    await completed(transaction);
    return stored ?? fresh;
  } finally {
    database.close();
  }
}

async function newKey(): Promise<Key> {
  if (!crypto.subtle) return crypto.getRandomValues(new Uint8Array(32));
  return crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
}

const fromBase64 = convertBase64StringToBinary;
