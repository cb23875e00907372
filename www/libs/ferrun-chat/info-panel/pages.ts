import type { ItemCollection, OdataNextQuery } from '../../ferrun-sdk.bundle/runtime/utils.ts';
import { Cursor } from '../conversation-view/list/paging.ts';
import { itemsOf } from '../records/message.ts';
import { Utils } from '../sdk/index.ts';
import { log } from '../services/log.ts';

const pageSize = 40;

/** One set-up of the panel. Once its signal is aborted, nothing that belongs to it is applied. */
export interface SetUp {
  conversationId: string;
  signal: AbortSignal;
  changed(): void;
}

interface Source<T> {
  /** For the log. */
  where: string;
  request(query: OdataNextQuery): Promise<ItemCollection<T>>;
  /** Looks up the names that its rows show. */
  prepare(items: T[]): Promise<void>;
  take(items: T[]): void;
}

/** A list at the service that is fetched page by page, one at a time. */
export class Pages<T> {
  state: 'idle' | 'loading' | 'failed' = 'idle';
  #cursor = new Cursor({ $Top: pageSize });
  #setUp: SetUp;
  #source: Source<T>;

  constructor(setUp: SetUp, source: Source<T>) {
    this.#setUp = setUp;
    this.#source = source;
  }

  get hasMore(): boolean {
    return Boolean(this.#cursor.next);
  }

  /**
   * Fetches the next page. After a failure only `retry` does: a list that stands at its end would ask without pause.
   */
  async more(): Promise<void> {
    const { next } = this.#cursor;
    const { signal, changed } = this.#setUp;
    if (!next || this.state !== 'idle' || signal.aborted) return;
    this.state = 'loading';
    try {
      const page = await this.#source.request({ $SkipToken: '', ...next });
      if (signal.aborted) return;
      await this.#source.prepare(itemsOf(page));
      if (signal.aborted) return;
      this.#cursor.advance(Utils.getOdataNext(page));
      this.#source.take(itemsOf(page));
      this.state = 'idle';
    } catch (error) {
      if (signal.aborted) return;
      log.error(`${this.#source.where}: Error`, error);
      this.state = 'failed';
    }
    changed();
  }

  /** Called when a listed item has gone. */
  recede(): void {
    this.#cursor.recede();
  }

  retry(): void {
    if (this.state !== 'failed') return;
    this.state = 'idle';
    this.#setUp.changed();
    void this.more();
  }
}
