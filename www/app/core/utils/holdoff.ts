/** A timer that each call of `delay` starts anew: the work runs once, after the last call. */
export class holdoff {
  private readonly work: () => void;
  /** The work of the last `delay`. It is kept after its run, so that `cancel(true)` can run it again. */
  private scheduled: (() => void) | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(work: () => void) {
    this.work = work;
  }

  /** Runs the work after this time without a further call. Another function may be given for this one time. */
  delay(milliseconds: number, work = this.work): void {
    clearTimeout(this.timer);
    this.scheduled = work;
    this.timer = setTimeout(() => {
      this.timer = undefined;
      work();
    }, milliseconds);
  }

  cancel(runNow = false): void {
    if (runNow) this.scheduled?.();
    this.scheduled = undefined;
    clearTimeout(this.timer);
    this.timer = undefined;
  }

  waiting(): boolean {
    return this.timer !== undefined;
  }
}
