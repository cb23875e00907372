interface Listener<T> {
  next(value: T): void;
  /** Called when the stream has ended with a failure. */
  error(failure: unknown): void;
}

export interface Listening {
  unsubscribe(): void;
}

/** A stream of values. Each value goes to those who are listening at that moment. */
export class Stream<T> {
  #listen: (listener: Listener<T>) => () => void;

  constructor(listen: (listener: Listener<T>) => () => void) {
    this.#listen = listen;
  }

  subscribe(given: ((value: T) => void) | Partial<Listener<T>>): Listening {
    const listener = typeof given === 'function' ? { next: given } : given;
    return {
      unsubscribe: this.#listen({
        next: (value) => listener.next?.(value),
        error: (failure) => listener.error?.(failure),
      }),
    };
  }

  map<U>(change: (value: T) => U): Stream<U> {
    return new Stream(({ next, error }) => this.#listen({ next: (value) => next(change(value)), error }));
  }

  filter(test: (value: T) => boolean): Stream<T> {
    return new Stream(({ next, error }) =>
      this.#listen({
        next: (value) => {
          if (test(value)) next(value);
        },
        error,
      }),
    );
  }

  /** Resolves with the next value, or rejects with the stream's failure. */
  first(): Promise<T> {
    return new Promise((resolve, reject) => {
      const stop = this.#listen({
        next(value) {
          stop();
          resolve(value);
        },
        error: reject,
      });
    });
  }

  /** Other stream libraries look for this name to find out what they can wrap. */
  '@@observable'(): this {
    return this;
  }
}

/** The input of a stream: values are pushed here. */
export class Source<T> {
  readonly stream = new Stream<T>((listener) => this.#add(listener));
  /** Always replaced, never changed: who begins to listen during a value gets only the next one. */
  #listeners: readonly (Listener<T> & { isGone?: boolean })[] = [];
  #end?: { failure: unknown };

  /** Passes a value to all listeners and gives the errors that they have thrown. */
  push(value: T): unknown[] {
    const failures: unknown[] = [];
    for (const listener of this.#listeners) {
      if (listener.isGone) continue;
      try {
        listener.next(value);
      } catch (failure) {
        failures.push(failure);
      }
    }
    return failures;
  }

  /** Ends the stream with a failure. Later listeners get that at once. */
  fail(failure: unknown): void {
    const listeners = this.#listeners;
    this.#listeners = [];
    this.#end = { failure };
    for (const { error } of listeners) error(failure);
  }

  #add(listener: Listener<T> & { isGone?: boolean }): () => void {
    if (this.#end) listener.error(this.#end.failure);
    else this.#listeners = [...this.#listeners, listener];
    return () => {
      listener.isGone = true;
      this.#listeners = this.#listeners.filter((other) => other !== listener);
    };
  }
}
