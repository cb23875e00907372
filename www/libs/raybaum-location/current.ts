import { BehaviorSubject, type Observable } from 'rxjs';
import { log } from './log.ts';
import { logTexts } from './model/log-texts.ts';
import type { KnownLocation } from './model/records.ts';
import { isExpired, type Finding } from './providers/provider.ts';

/** The longest time of a timer, in ms. A longer one would fire at once. */
const longestTimer = 2 ** 31 - 1;

/**
 * The only writer of the current location. A location counts only while it is the provider's unexpired answer for
 * the network, user and configuration of now; no location is better than a wrong one.
 */
class CurrentLocation {
  #location$ = new BehaviorSubject<KnownLocation | undefined>(undefined);
  #finding: Finding | undefined;
  #situation = new AbortController();
  #expiry?: ReturnType<typeof setTimeout>;

  readonly currentLocation$: Observable<KnownLocation | undefined> = this.#location$.asObservable();

  get location(): KnownLocation | undefined {
    return this.#location$.value;
  }

  /**
   * Aborted when the network, the user or the configuration changes. Read this before asking a provider, and pass
   * it to `publish`.
   */
  get situation(): AbortSignal {
    return this.#situation.signal;
  }

  /** Takes the provider's answer, unless the signal under which it was asked for has ended. */
  publish(finding: Finding | undefined, asked: AbortSignal): void {
    if (!asked.aborted) this.#set(finding && !isExpired(finding) ? finding : undefined);
  }

  /** Call this when the situation has changed: drops the location and all requests for it. */
  beginAnew(): void {
    this.#situation.abort();
    this.#situation = new AbortController();
    this.withdraw();
  }

  withdraw(): void {
    log.info(`[CurrentLocation]: ${logTexts.withdrawn}`);
    if (this.location) this.#set(undefined);
  }

  /** Also called by the regular check, since timers stand still while a computer sleeps. */
  withdrawExpired(): void {
    if (this.#finding && isExpired(this.#finding)) this.withdraw();
    else this.#awaitExpiry();
  }

  #set(finding: Finding | undefined): void {
    this.#finding = finding;
    this.#awaitExpiry();
    this.#location$.next(finding?.location);
  }

  #awaitExpiry(): void {
    clearTimeout(this.#expiry);
    const expires = this.#finding?.expires;
    if (expires === undefined) return;
    this.#expiry = setTimeout(() => this.withdrawExpired(), Math.min(expires - Date.now(), longestTimer));
  }
}

export const current = new CurrentLocation();
