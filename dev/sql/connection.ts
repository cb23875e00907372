import { Deferred } from '../../www/app/core/deferred.ts';
import { SQL_ERROR, type SqlError } from '../../www/app/store/sql/platform.ts';
import type { Order, Reply } from './messages.ts';

/** The page's connection to a database's worker, which takes one order at a time. */
export class Connection {
  private readonly name: string;
  private readonly startWorker: () => Worker;
  private worker: Worker | undefined;
  private waiting: Deferred<Reply> | undefined;
  /** Set when the worker has died. Whatever it was doing is lost. */
  private death: SqlError | undefined;

  constructor(name: string, startWorker: () => Worker) {
    this.name = name;
    this.startWorker = startWorker;
  }

  /** Sends an order. The first one opens the file. If that fails, the next one tries again. */
  async send(order: Order): Promise<Reply> {
    if (!this.worker) {
      const opened = await this.open();
      if (opened.error) return opened;
    }
    return this.ask(order);
  }

  private async open(): Promise<Reply> {
    const worker = (this.worker = this.startWorker());
    worker.onmessage = ({ data }: MessageEvent<Reply>) => this.waiting?.resolve(data);
    worker.onerror = worker.onmessageerror = (event: Event) => {
      event.preventDefault();
      worker.terminate();
      this.death = { code: SQL_ERROR.DATABASE, message: 'The database’s worker has failed' };
      this.waiting?.resolve({ outcomes: [], error: this.death });
    };
    const reply = await this.ask({ do: 'open', name: this.name });
    if (reply.error) {
      worker.terminate();
      this.worker = this.death = undefined;
    }
    return reply;
  }

  private async ask(order: Order): Promise<Reply> {
    if (this.death) return { outcomes: [], error: this.death };
    this.waiting = new Deferred();
    this.worker!.postMessage(order);
    return this.waiting.promise;
  }
}
