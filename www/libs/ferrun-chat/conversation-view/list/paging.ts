import type { OdataNextQuery } from '../../../ferrun-sdk.bundle/runtime/utils.ts';
import type { Message } from '../../records/message.ts';

export type ListMode = 'plain' | 'search' | 'snapshot';

/** Where a list goes on in one direction. */
export class Cursor {
  /** The query of the next page; none after the last. */
  next: OdataNextQuery | undefined;
  pages = 0;
  /**
   * The messages with the time at which the last page ended: a split text has one time for all its parts, and may go on
   * in the next page.
   */
  border: Message[] = [];
  /** The part of the query that every page needs, whether the service's links repeat it or not. */
  #standing: OdataNextQuery;
  #seen = new Set<string>();

  constructor(standing: OdataNextQuery) {
    this.#standing = standing;
    this.next = { $Skip: 0, ...standing };
  }

  /** Takes the link to the next page. A repeated link would cause an endless loop, so it ends the list. */
  advance(link: OdataNextQuery | undefined): void {
    const { $Skip, $SkipToken, $Top = this.#standing.$Top } = link ?? {};
    const place = `${$Skip} ${$SkipToken}`;
    this.pages++;
    this.next = link && !this.#seen.has(place) ? { ...this.#standing, $Skip, $SkipToken, $Top } : undefined;
    this.#seen.add(place);
  }

  /** Called when a listed item was removed: the offset of the next page is then one less. */
  recede(): void {
    const { $Skip, $SkipToken } = this.next ?? {};
    if (!$Skip || $SkipToken) return;
    this.next = { ...this.next, $Skip: $Skip - 1 };
    this.#seen.clear();
  }
}

/** One attempt to fill the list. The next one ends it, and whatever it still waits for is dropped. */
export class Paging {
  mode: ListMode;
  older?: Cursor;
  /** Only a snapshot has newer pages. */
  newer?: Cursor;
  /** The messages of before stay until the service's pages confirm or remove them. */
  isReload = false;
  /** Whether the first page is still to come. */
  firstLoad = true;
  #work = new Set<Promise<unknown>>();
  #attempt = new AbortController();
  readonly signal = this.#attempt.signal;

  constructor(mode: ListMode) {
    this.mode = mode;
  }

  /** Whether pages are on their way. Meanwhile no further page is begun, and live changes wait. */
  get isBusy(): boolean {
    return this.#work.size > 0;
  }

  async during<T>(work: Promise<T>): Promise<T> {
    this.#work.add(work);
    try {
      return await work;
    } finally {
      this.#work.delete(work);
    }
  }

  async idle(): Promise<void> {
    while (this.isBusy) await Promise.allSettled(this.#work);
  }

  end(): void {
    this.#attempt.abort();
  }
}
