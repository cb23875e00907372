import { nullFunc } from '../../core/namespace.ts';

/** A list that is asked for once at a time: who comes meanwhile shares the answer. */
export class Refresh<List> {
  private readonly fetch: () => Promise<List>;
  private underWay: Promise<List> | undefined;

  constructor(fetch: () => Promise<List>) {
    this.fetch = fetch;
  }

  ask(): Promise<List> {
    return (this.underWay ??= this.fetch().finally(() => (this.underWay = undefined)));
  }

  /** Asks after a change, of which an answer that is under way may not know. */
  async askAnew(): Promise<List> {
    await this.underWay?.catch(nullFunc);
    return this.ask();
  }
}
