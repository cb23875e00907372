import { nullFunc } from '../../core/namespace.ts';

/** Fetches a list, one request at a time. Callers meanwhile share its answer. */
export class Refresh<List> {
  private readonly fetch: () => Promise<List>;
  private underWay: Promise<List> | undefined;

  constructor(fetch: () => Promise<List>) {
    this.fetch = fetch;
  }

  ask(): Promise<List> {
    return (this.underWay ??= this.fetch().finally(() => (this.underWay = undefined)));
  }

  /** Fetches the list after a change: the answer of a request that is under way may be stale. */
  async askAnew(): Promise<List> {
    await this.underWay?.catch(nullFunc);
    return this.ask();
  }
}
