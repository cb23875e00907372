import { BehaviorSubject, filter, firstValueFrom } from 'rxjs';

/** Whether a service has started. One that starts anew keeps those who wait for it. */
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

  /** Each start that succeeds. */
  readonly starts$ = this.pipe(filter((state) => state === 'ready'));

  /** Outlasts failed starts. */
  async reached(): Promise<void> {
    await firstValueFrom(this.starts$);
  }
}
