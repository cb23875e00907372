/**
 * A promise that its owner settles, and whose state others can read. If nobody needs that state, return a plain
 * promise.
 */
export class Deferred<T = void> {
  readonly promise: Promise<T>;
  state: 'pending' | 'fulfilled' | 'rejected' = 'pending';

  private settlePromise!: { resolve: (value: T) => void; reject: (reason: unknown) => void };

  constructor() {
    this.promise = new Promise((resolve, reject) => {
      this.settlePromise = { resolve, reject };
    });
  }

  /** Makes one whose failure may go unnoticed. Of any other, the browser reports an unhandled rejection. */
  static unheard<T = void>(): Deferred<T> {
    const made = new Deferred<T>();
    made.promise.catch(() => {});
    return made;
  }

  get settled(): boolean {
    return this.state !== 'pending';
  }

  /** Only the first settlement counts. */
  resolve(value: T): void {
    if (this.settled) return;
    this.state = 'fulfilled';
    this.settlePromise.resolve(value);
  }

  reject(reason?: unknown): void {
    if (this.settled) return;
    this.state = 'rejected';
    this.settlePromise.reject(reason);
  }
}
