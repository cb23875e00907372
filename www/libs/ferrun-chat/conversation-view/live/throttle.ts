/** The first request acts at once. Further ones within the window become one, a window's length after the last. */
export class Throttle {
  #length: number;
  #action: () => void;
  #signal: AbortSignal;
  #timer?: ReturnType<typeof setTimeout>;

  constructor(length: number, action: () => void, signal: AbortSignal) {
    this.#length = length;
    this.#action = action;
    this.#signal = signal;
    signal.addEventListener('abort', () => clearTimeout(this.#timer));
  }

  request(): void {
    if (this.#signal.aborted) return;
    if (this.#timer) this.#open(() => this.#act());
    else this.#act();
  }

  /** Cancels a waiting request, and begins the window anew. */
  quiet(): void {
    if (this.#timer) this.#open();
  }

  #act(): void {
    this.#open();
    this.#action();
  }

  #open(atEnd?: () => void): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => {
      this.#timer = undefined;
      atEnd?.();
    }, this.#length);
  }
}
