import { store } from './saved.ts';

const renewalTime = 5 * 60_000;

/** The last reference of a provider whose references run out. It outlasts a failed renewal. */
export class LocationToken {
  #key: string;
  #expiryKey: string;
  /** Not read back from the store: that may be full, or cleared by another window. */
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
