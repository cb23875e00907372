import { filter, firstValueFrom, ReplaySubject } from 'rxjs';
import { log } from '../log.ts';

/** In milliseconds: a network that has just come back seldom works yet. */
const onlineDelay = 5000;

/**
 * Combines what the browser and the host say about the network. A change of one is only reported while the other is
 * online.
 */
export class OnlineState {
  readonly online$ = new ReplaySubject<boolean>(1);
  #isOffline = false;
  #hostOffline = false;
  #returning?: ReturnType<typeof setTimeout>;

  constructor() {
    addEventListener('offline', () => this.#setBrowserOffline(true));
    addEventListener('online', () => {
      clearTimeout(this.#returning);
      this.#returning = setTimeout(() => this.#setBrowserOffline(false), onlineDelay);
    });
  }

  isOffline(): boolean {
    return this.#isOffline || this.#hostOffline || !navigator.onLine;
  }

  async whenOnline(): Promise<void> {
    if (this.isOffline()) await firstValueFrom(this.online$.pipe(filter(Boolean)));
  }

  setHostOffline(isOffline: boolean): void {
    if (isOffline === this.#hostOffline) return;
    log.info('chat-ferrun.service.setHostOffline()', isOffline);
    this.#hostOffline = isOffline;
    if (!this.#isOffline && navigator.onLine) this.online$.next(!isOffline);
  }

  #setBrowserOffline(isOffline: boolean): void {
    clearTimeout(this.#returning);
    this.#isOffline = isOffline;
    if (!this.#hostOffline) this.online$.next(!isOffline);
  }
}
