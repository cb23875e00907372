import { reportException } from '../namespace.ts';

interface Request<Answer extends unknown[]> {
  send: () => void;
  callback: ((...answer: Answer) => void) | undefined;
  failed: (error: unknown) => void;
}

/**
 * Sends requests of one kind, whose answers carry no id. The next request goes out when the last was answered, so
 * that each answer finds its own caller.
 */
export class AnswerSlot<Answer extends unknown[]> {
  private readonly waiting: Request<Answer>[] = [];
  private current: Request<Answer> | undefined;
  private readonly patience: number | undefined;

  /** With `patience`, a request without an answer has failed after so many ms. Not where the user is asked. */
  constructor(patience?: number) {
    this.patience = patience;
  }

  /** `failed` is called when the shell throws instead of taking the request. */
  request(send: () => void, callback?: (...answer: Answer) => void, failed = reportException): void {
    this.waiting.push({ send, callback, failed });
    if (!this.current) this.sendNext();
  }

  /** The shell calls this with its answer. If nobody waits for one, it is ignored. */
  readonly answer = (...answer: Answer): void => {
    const answered = this.current;
    this.current = undefined;
    try {
      answered?.callback?.(...answer);
    } finally {
      if (!this.current) this.sendNext();
    }
  };

  private sendNext(): void {
    const next = this.waiting.shift();
    if (!next) return;
    this.current = next;
    const fail = (error: unknown) => {
      if (this.current !== next) return;
      next.failed(error);
      if (this.current !== next) return;
      this.current = undefined;
      this.sendNext();
    };
    if (this.patience) setTimeout(fail, this.patience, new Error('The shell has not answered'));
    try {
      next.send();
    } catch (error) {
      fail(error);
    }
  }
}

/** Makes a `failed` for callers that are told of a failure by a first value of false. */
export const answerFalse =
  (callback?: (succeeded: boolean) => void) =>
  (error: unknown): void => {
    reportException(error);
    callback?.(false);
  };
