/**
 * In milliseconds: after this time the step runs without a frame. A page in the background gets none, and must keep up.
 */
const longestFrame = 100;

/** Runs a step once in the next frame, however often it is asked for until then. */
export class NextFrame {
  #step: () => void;
  #cancel: (() => void) | undefined;

  constructor(step: () => void) {
    this.#step = step;
  }

  request(): void {
    if (this.#cancel) return;
    const run = () => {
      this.cancel();
      this.#step();
    };
    const frame = requestAnimationFrame(run);
    const timer = setTimeout(run, longestFrame);
    this.#cancel = () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
    };
  }

  cancel(): void {
    this.#cancel?.();
    this.#cancel = undefined;
  }
}
