/**
 * A promise that its owner settles, and that others may ask whether it has settled.
 * An operation that nobody asks that of simply returns a promise.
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

  /** One whose failure nobody has to hear of. The page reports any other that fails with nobody waiting. */
  static unheard<T = void>(): Deferred<T> {
    const made = new Deferred<T>();
    made.promise.catch(() => {});
    return made;
  }

  get settled(): boolean {
    return this.state !== 'pending';
  }

  /** The first settlement counts; later ones change nothing. */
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
