/**
 * Reads and changes a value that a server keeps, and that the user and others may change at any time. Changes are
 * sent at once. If something has changed while an answer was under way, the question is repeated, and of several
 * answers the one to the latest question counts.
 */
export class ServerCopy<Value> {
  private readonly changes = new Set<Promise<unknown>>();
  private changeCount = 0;
  private requests = 0;
  /** The answer to the latest request that has been answered. */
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

  /** Wraps a request that changes the value. */
  change<Answer>(request: Promise<Answer>): Promise<Answer> {
    this.changeCount++;
    this.changes.add(request);
    return request.finally(() => this.changes.delete(request));
  }

  /** Call this when the value has changed on the server. */
  outdate(): void {
    this.changeCount++;
  }
}
