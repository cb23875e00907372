import { onReturn, steadyTimeout } from '../../core/steady-clock.ts';
import type { RegistrationName } from './types.ts';

/** In seconds, before each next try after a refusal. The last one repeats. */
const WAITS = [2, 4, 8, 15, 25];
/** In seconds: for the registrar's answer; less where the socket may have died unnoticed. */
const PATIENCE = 30;
const PATIENCE_AFTER_RETURN = 5;
/** In seconds. A registrar that grants next to nothing isn't asked without a pause. */
const SHORTEST_RENEWAL = 2;
/** In seconds. A timer for much more would overflow, and run at once. */
const LONGEST_GRANT = 86_400;

const FORBIDDEN = 403;
const GONE = 410;
/** The same password would meet the same answer, and may lock the account. */
const FINAL = [401, FORBIDDEN, 407, GONE];
/** In seconds. What is forbidden may be one device too many: that passes. Often enough for it, too seldom for a lock. */
const PARDON = 300;

/** What a registration needs of its phone. */
interface Registrar {
  sendRegister(): void;
  isConnected(): boolean;
  reopenSocket(): void;
  tell(name: RegistrationName, reason?: string): void;
}

/** Keeps a line registered, by a clock that runs in a hidden page too. One request or one wait at a time. */
export class Registration {
  private readonly registrar: Registrar;
  private readonly life = new AbortController();
  private cancelTimer: (() => void) | undefined;
  private cancelPardon: (() => void) | undefined;
  private refusals = 0;
  /** Why it won't try again. */
  private finalReason: string | undefined;
  /** There while the line is registered. */
  private releaseLock: (() => void) | undefined;

  constructor(registrar: Registrar) {
    this.registrar = registrar;
    onReturn(() => this.check(), this.life.signal);
  }

  onConnected(): void {
    if (this.finalReason) return this.registrar.tell('Failed', this.finalReason);
    this.registrar.tell('Registering');
    this.register();
  }

  onDisconnected(): void {
    this.cancelTimer?.();
    this.releaseLock?.();
    this.releaseLock = undefined;
  }

  onGranted(seconds: number): void {
    if (!(seconds > 0)) return this.onRefused('No Time Granted');
    if (this.life.signal.aborted) return;
    this.refusals = 0;
    this.after(Math.max(seconds / 2, SHORTEST_RENEWAL), () => this.register());
    if (this.releaseLock) return;
    this.releaseLock = stayAwake();
    this.registrar.tell('Registered');
  }

  onRefused(cause: string, status = 0): void {
    if (this.life.signal.aborted) return;
    const reason = status === GONE ? 'UserGone' : cause;
    this.onDisconnected();
    if (FINAL.includes(status)) this.finalReason = reason;
    if (status === FORBIDDEN) this.cancelPardon = steadyTimeout(() => this.pardon(), PARDON * 1000);
    if (!this.finalReason) this.after(WAITS[this.refusals++] ?? WAITS.at(-1)!, () => this.register());
    this.registrar.tell('Failed', reason);
  }

  stop(): void {
    this.life.abort();
    this.cancelPardon?.();
    this.onDisconnected();
  }

  private pardon(): void {
    this.finalReason = undefined;
    this.check();
  }

  private check(): void {
    if (this.finalReason) return;
    if (this.registrar.isConnected()) this.register(PATIENCE_AFTER_RETURN);
    else this.registrar.reopenSocket();
  }

  private register(patience = PATIENCE): void {
    this.after(patience, () => this.registrar.reopenSocket());
    this.registrar.sendRegister();
  }

  private after(seconds: number, run: () => void): void {
    this.cancelTimer?.();
    this.cancelTimer = steadyTimeout(run, seconds * 1000);
  }
}

/** A browser freezes no page that holds a lock. The result gives it back. */
function stayAwake(): () => void {
  let release = () => {};
  const held = new Promise<void>((resolve) => (release = resolve));
  // A page over plain http has no locks.
  (navigator as Partial<Navigator>).locks
    ?.request('dravix-softphone', { mode: 'shared' }, () => held)
    .catch(release);
  return release;
}

/**
 * The seconds that a registrar's consent grants to the contact at this host; none for any other message. The library
 * tells only of the first consent, and takes any time for at least ten seconds.
 */
export function grantedTime(message: string, host: string, wish: number): number | undefined {
  if (!/^SIP\/2\.0 2\d\d/.test(message) || !/^CSeq\s*:\s*\d+\s+REGISTER/im.test(message)) return undefined;
  const contacts = [...message.matchAll(/^(?:Contact|m)\s*:(.*)$/gim)].flatMap(([, list]) =>
    list!.split(','),
  );
  // A gateway may have put its own address in the place of ours.
  const own = contacts.find((contact) => contact.includes(host)) ?? contacts[0];
  if (own === undefined) return 0;
  const [, seconds = wish] = /;\s*expires=(\d+)/i.exec(own) ?? /^Expires\s*:\s*(\d+)/im.exec(message) ?? [];
  return Math.min(Number(seconds), LONGEST_GRANT);
}
