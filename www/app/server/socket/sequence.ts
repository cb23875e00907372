import { STORAGE } from '../../store/storage.ts';

/**
 * Counts the server's numbered messages. After a login the server goes on behind the number that the client names:
 * one too high would lose messages, so it is never that of another session.
 */
export class Sequence {
  /** The number of the last message. */
  number = 0;
  /** Whether the number belongs to a session of this run. Else the database knows where the last run stopped. */
  private isOwn = false;
  private isKept = false;
  private stored: Promise<number> | undefined;
  private saved: number | undefined;
  /** Settles with the last write, also a failed one. */
  written = Promise.resolve();

  /** Prepares for a login: of the same user as before, or only to check credentials, for which nothing is kept. */
  prepare(isSameUser: boolean, isCheck: boolean): void {
    if (!isSameUser) this.isOwn = false;
    this.isKept = !isCheck;
    this.stored = this.isOwn || isCheck ? undefined : storedNumber();
  }

  /** The number to log in with. */
  async find(): Promise<number> {
    return this.isOwn ? this.number : ((await this.stored) ?? 0);
  }

  /** The login has gone out with this number. */
  start(number: number): void {
    if (!this.isOwn) this.saved = this.isKept ? number : undefined;
    this.number = number;
  }

  /** Logged in. A session that was not resumed counts from 1 again. */
  open(isResumed: boolean): void {
    this.isOwn = true;
    if (!isResumed) this.number = 0;
    this.save();
  }

  save(): void {
    const { number } = this;
    if (!this.isKept || !this.isOwn || number === this.saved) return;
    this.saved = number;
    // The next number makes up for a failed write, which the store has logged.
    this.written = STORAGE.setHighestWspSeq(number).catch(() => void (this.saved = undefined));
  }
}

async function storedNumber(): Promise<number> {
  try {
    return await STORAGE.getHighestWspSeq(0);
  } catch {
    return 0;
  }
}
