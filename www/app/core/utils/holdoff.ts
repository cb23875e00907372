/** A one-shot timer that each new request pushes back: the work runs once, after the last of them. */
export class holdoff {
  private readonly work: () => void;
  /** What the last `delay` asked for. It stays after its run, so that `cancel(true)` runs it again. */
  private scheduled: (() => void) | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(work: () => void) {
    this.work = work;
  }

  /** Runs the work, or another one this time, after so many milliseconds without a further call. */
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
