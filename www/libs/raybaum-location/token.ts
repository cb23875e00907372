import { store } from './saved.ts';

const renewalTime = 5 * 60_000;

/** The last reference of a provider whose references expire. It is kept when a renewal fails. */
export class LocationToken {
  #key: string;
  #expiryKey: string;
  /**
   * When the reference expires, in ms since 1970. Not read from the store, which may be full or cleared by
   * another window.
   */
  #expires = Infinity;

  constructor(key: string) {
    this.#key = key;
    this.#expiryKey = `${key}Expiry`;
  }

  save(reference: string, expires: number): void {
    this.#expires = expires;
    store(this.#key, reference);
    store(this.#expiryKey, new Date(expires).toISOString());
  }

  clear(): void {
    this.#expires = Infinity;
    localStorage.removeItem(this.#key);
    localStorage.removeItem(this.#expiryKey);
  }

  isExpiring(): boolean {
    return Date.now() + renewalTime > this.#expires;
  }
}
