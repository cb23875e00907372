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

  /** A step that waits for a later one waits for ever. One that fails stops no other. */
  enqueue<Result>(step: () => Result | Promise<Result>): Promise<Result> {
    const result = this.last.then(step);
    this.last = result.catch(nullFunc);
    return result;
  }
}
