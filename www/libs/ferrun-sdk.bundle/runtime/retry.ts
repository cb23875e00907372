interface RetryParams<T> {
  retryFunction: () => Promise<T>;
  /** The pause before the n-th attempt, in ms. The first has the number 1. */
  growthFunction?: (attempt: number) => number;
  /** The longest pause, in ms. */
  ceilingMilliseconds?: number;
  /** The longest random time that is added to a pause, in ms. */
  jitterMilliseconds?: number;
  retries?: number;
  /** The time after which no further attempt is planned, in ms. */
  waitTimeMilliseconds?: number;
}

interface Run<T> {
  attempts: number;
  since: number;
  resolve(value: T): void;
  reject(reason: string): void;
}

const most = Number.MAX_SAFE_INTEGER;

/** Repeats an operation until it succeeds, with a pause before each attempt. */
export class Retry<T> {
  #params: Required<RetryParams<T>>;
  #timer?: ReturnType<typeof setTimeout>;
  #run?: Run<T>;

  constructor(params: RetryParams<T>) {
    this.#params = {
      retryFunction: params.retryFunction,
      growthFunction: params.growthFunction ?? (() => 1000),
      jitterMilliseconds: inRange('jitter', params.jitterMilliseconds ?? 0),
      ceilingMilliseconds: inRange('ceiling', params.ceilingMilliseconds ?? most),
      retries: inRange('retries', params.retries ?? most, 1),
      waitTimeMilliseconds: inRange('waitTime', params.waitTimeMilliseconds ?? most),
    };
  }

  /** Starts again with the first attempt. The promise of an earlier start never settles. */
  start(): Promise<T> {
    return this.#begin((run) => this.#plan(run));
  }

  /** `start` with one more attempt at once, which isn't counted. */
  startNow(): Promise<T> {
    return this.#begin((run) => this.#attempt(run));
  }

  /** Ends the attempts. One that is under way goes on, but no other follows. */
  reset(): void {
    this.cancel();
    this.#run = undefined;
  }

  /** Cancels the next attempt. */
  cancel(): void {
    clearTimeout(this.#timer);
  }

  #begin(go: (run: Run<T>) => void): Promise<T> {
    this.reset();
    return new Promise((resolve, reject) => {
      this.#run = { attempts: 0, since: Date.now(), resolve, reject };
      go(this.#run);
    });
  }

  #plan(run: Run<T>): void {
    const { growthFunction, ceilingMilliseconds, jitterMilliseconds, ...limits } = this.#params;
    this.cancel();
    if (run.attempts >= limits.retries || Date.now() - run.since > limits.waitTimeMilliseconds) {
      this.reset();
      run.reject('Retry: Not reattempting.');
      return;
    }
    const growth = Math.min(Math.max(growthFunction(++run.attempts), 0), ceilingMilliseconds);
    const jitter = Math.floor(Math.random() * (jitterMilliseconds + 1));
    this.#timer = setTimeout(() => this.#attempt(run), growth + jitter);
  }

  #attempt(run: Run<T>): void {
    const isOver = () => run !== this.#run;
    this.#params.retryFunction().then(
      (value) => {
        if (isOver()) return;
        this.reset();
        run.resolve(value);
      },
      () => isOver() || this.#plan(run),
    );
  }
}

/** The value if it is in the range. Throws otherwise, also for NaN. */
function inRange(name: string, value: number, least = 0): number {
  if (value >= least && value <= most) return value;
  throw new RangeError(`${name} out of range.`);
}
