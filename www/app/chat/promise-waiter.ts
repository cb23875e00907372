import { nullFunc } from '../core/namespace.ts';

/**
 * Runs steps one after the other, each once the one before it has settled. A room, its members and its first text
 * come in one burst, and each needs what the one before has stored.
 */
export class PromiseWaiter {
  private last: Promise<unknown>;

  /** No step runs before the promise resolves. */
  constructor(start: Promise<unknown>) {
    this.last = start;
  }

  /** A step must not await a later one: that is a deadlock. After a failure, the next step runs all the same. */
  enqueue<Result>(step: () => Result | Promise<Result>): Promise<Result> {
    const result = this.last.then(step);
    this.last = result.catch(nullFunc);
    return result;
  }
}
