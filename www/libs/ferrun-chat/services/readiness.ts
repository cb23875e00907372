import { BehaviorSubject, filter, firstValueFrom } from 'rxjs';

/** Whether a service has started. When it starts anew, those who wait for it go on waiting. */
export class Readiness extends BehaviorSubject<'waiting' | 'ready' | 'failed'> {
  /** Why it failed last. */
  reason = '';

  constructor() {
    super('waiting');
  }

  fail(reason: string): void {
    this.reason = reason;
    this.next('failed');
  }

  /** Tells of each start that succeeds. */
  readonly starts$ = this.pipe(filter((state) => state === 'ready'));

  /** Waits until the service is ready, also over failed starts. */
  async reached(): Promise<void> {
    await firstValueFrom(this.starts$);
  }
}
