import { Deferred } from '../../core/deferred.ts';
import type { DynamicStatus } from './record.ts';

interface Request {
  status: DynamicStatus;
  done: Deferred;
}

/** The rejection of a request that a newer one has superseded. Not an error. */
export const REPLACED = Object.assign(new Error('A newer status was asked for'), { replaced: true });

/** At most one request is in flight and one waits. The latest one wins, and each promise settles. */
export class StatusQueue {
  private pending: Request | undefined;
  private waiting: Request | undefined;
  private readonly send: (status: DynamicStatus) => Promise<unknown>;
  private readonly isCurrent: (status: DynamicStatus) => boolean;

  constructor(send: StatusQueue['send'], isCurrent: StatusQueue['isCurrent']) {
    this.send = send;
    this.isCurrent = isCurrent;
  }

  /** Whether another status has been asked for since the one that is being sent. */
  get isOvertaken(): boolean {
    return this.waiting !== undefined;
  }

  request(status: DynamicStatus): Promise<void> {
    const { pending, waiting } = this;
    if (waiting && waiting.status.id === status.id) return waiting.done.promise;
    waiting?.done.reject(REPLACED);
    this.waiting = undefined;
    if (pending && pending.status.id === status.id) return pending.done.promise;
    const request = { status, done: new Deferred() };
    if (pending) this.waiting = request;
    else void this.run(request);
    return request.done.promise;
  }

  private async run(request: Request): Promise<void> {
    this.pending = request;
    try {
      await this.send(request.status);
      request.done.resolve();
    } catch (error) {
      request.done.reject(error);
    }
    const next = this.waiting;
    this.pending = this.waiting = undefined;
    if (next && this.isCurrent(next.status)) next.done.resolve();
    else if (next) void this.run(next);
  }
}
