/**
 * What a server keeps, while the user and others change it there. Changes go out at once. An answer that may know
 * nothing of one is asked for anew, and whoever asks twice never ends with the older answer.
 */
export class ServerCopy<Value> {
  private readonly changes = new Set<Promise<unknown>>();
  private changeCount = 0;
  private requests = 0;
  /** Of the answers so far, the one to the latest request. */
  private newest: { request: number; value: Value } | undefined;

  get isChanging(): boolean {
    return this.changes.size > 0;
  }

  async read(ask: () => Promise<Value>): Promise<Value> {
    while (this.isChanging) await Promise.allSettled(this.changes);
    const before = this.changeCount;
    const request = ++this.requests;
    const value = await ask();
    if (before !== this.changeCount) return this.read(ask);
    if (!this.newest || request > this.newest.request) this.newest = { request, value };
    return this.newest.value;
  }

  /** A request that changes it. */
  change<Answer>(request: Promise<Answer>): Promise<Answer> {
    this.changeCount++;
    this.changes.add(request);
    return request.finally(() => this.changes.delete(request));
  }

  /** The server has changed it already. */
  outdate(): void {
    this.changeCount++;
  }
}
