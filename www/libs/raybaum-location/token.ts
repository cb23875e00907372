import { timeOf } from './model/outside.ts';
import { store } from './saved.ts';

const renewalTime = 5 * 60_000;

/** The last reference of a provider whose references run out. It outlasts a failed renewal. */
export class LocationToken {
  #key: string;
  #expiryKey: string;

  constructor(key: string) {
    this.#key = key;
    this.#expiryKey = `${key}Expiry`;
  }

  save(reference: string, expires: number): void {
    store(this.#key, reference);
    store(this.#expiryKey, new Date(expires).toISOString());
  }

  clear(): void {
    localStorage.removeItem(this.#key);
    localStorage.removeItem(this.#expiryKey);
  }

  isExpiring(): boolean {
    if (!localStorage.getItem(this.#key)) return false;
    return Date.now() + renewalTime > timeOf(localStorage.getItem(this.#expiryKey));
  }
}
