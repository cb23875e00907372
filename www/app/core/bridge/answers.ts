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
  private readonly leavesPage: boolean;

  /** With `leavesPage`, a request takes the user away from the page: who asks again has come back without an answer. */
  constructor(leavesPage = false) {
    this.leavesPage = leavesPage;
  }

  /** `failed` is called when the shell throws instead of taking the request. */
  request(send: () => void, callback?: (...answer: Answer) => void, failed = reportException): void {
    this.waiting.push({ send, callback, failed });
    if (!this.current) this.sendNext();
    else if (this.leavesPage) this.giveUp(this.current);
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

  /** The request under way was ended. Without an answer within so many ms, it has failed. */
  expire(ms: number): void {
    const { current } = this;
    if (current) setTimeout(() => this.giveUp(current), ms);
  }

  private sendNext(): void {
    const next = this.waiting.shift();
    if (!next) return;
    this.current = next;
    try {
      next.send();
    } catch (error) {
      this.giveUp(next, error);
    }
  }

  private giveUp(request: Request<Answer>, error: unknown = new Error('The shell has not answered')): void {
    if (this.current !== request) return;
    request.failed(error);
    if (this.current !== request) return;
    this.current = undefined;
    this.sendNext();
  }
}

/** Makes a `failed` for callers that are told of a failure by a first value of false. */
export const answerFalse =
  (callback?: (succeeded: boolean) => void) =>
  (error: unknown): void => {
    reportException(error);
    callback?.(false);
  };
