import { STORAGE } from '../../store/storage.ts';

/**
 * Remembers the number of the server's last message. At a login, the client names it, and the server goes on with
 * the next one. A number that is too high would lose messages, so one from another session is never used.
 */
export class Sequence {
  /** The number of the last message. */
  number = 0;
  /** Whether the number belongs to a session of this run. If not, the database has the number of the last run. */
  private isOwn = false;
  private isKept = false;
  private stored: Promise<number> | undefined;
  private saved: number | undefined;

  /**
   * Prepares for a login. For another user, the number of this run is not used. For a check of credentials,
   * nothing is stored.
   */
  prepare(isSameUser: boolean, isCheck: boolean): void {
    if (!isSameUser) this.isOwn = false;
    this.isKept = !isCheck;
    this.stored = this.isOwn || isCheck ? undefined : storedNumber();
  }

  /** The number to log in with. */
  async find(): Promise<number> {
    return this.isOwn ? this.number : ((await this.stored) ?? 0);
  }

  /** Call this when the login has been sent with this number. */
  start(number: number): void {
    if (!this.isOwn) this.saved = this.isKept ? number : undefined;
    this.number = number;
  }

  /** Call this after the login. If the session was not resumed, its messages are counted from 1 again. */
  open(isResumed: boolean): void {
    this.isOwn = true;
    if (!isResumed) this.number = 0;
    this.save();
  }

  save(): void {
    const { number } = this;
    if (!this.isKept || !this.isOwn || number === this.saved) return;
    this.saved = number;
    // The store logs a failed write, and the next number makes up for it.
    STORAGE.setHighestWspSeq(number).catch(() => (this.saved = undefined));
  }
}

async function storedNumber(): Promise<number> {
  try {
    return await STORAGE.getHighestWspSeq(0);
  } catch {
    return 0;
  }
}
