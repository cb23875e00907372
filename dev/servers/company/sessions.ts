import type { Person } from './people.ts';

/** The web socket that a session has at the moment. */
export interface Link {
  send(text: string): void;
  close(): void;
}

/** A client's session. It continues while the link is down. */
export interface Session {
  person: Person;
  /** Distinguishes a person's devices. */
  key: string;
  client: string;
  since: Date;
  link?: Link;
  /** Called for chat frames that find no link. They are also kept for the next one. */
  pushChat?(frame: string): void;
  /** The number of the message sent last. */
  sent: number;
  /** Messages that were sent but not acknowledged. A client that returns gets them again. */
  waiting: { number: number; text: string; onArrival?: (() => void) | undefined }[];
  /** The services for which the client has registered. It gets messages only from those. */
  services: Set<string>;
  /** The logins whose presence the client watches, each with whether it wants details. */
  watching: Map<string, boolean>;
  limit: number;
}

/** The most messages that are kept. If more have been missed, the client has to start a new session. */
const maxWaiting = 5000;

export function makeSession(person: Person, key: string, client: string): Session {
  return {
    person,
    key,
    client,
    since: new Date(),
    sent: 0,
    waiting: [],
    services: new Set(),
    watching: new Map(),
    limit: 300,
  };
}

/** Sends a numbered message, at once or when the client returns. */
export function send(session: Session, message: object, onArrival?: () => void): void {
  const number = ++session.sent;
  const text = JSON.stringify({ ...message, wspSeq: String(number) });
  session.waiting.push({ number, text, onArrival });
  if (session.waiting.length > maxWaiting) session.waiting.shift();
  if (session.link) session.link.send(text);
  else if ('source' in message && message.source === 'chat') session.pushChat?.(text);
}

/** Call this when the client has received everything up to this number. */
export function acknowledge(session: Session, number: number): void {
  const next = session.waiting.findIndex((message) => message.number > number);
  const arrived = session.waiting.splice(0, next < 0 ? session.waiting.length : next);
  for (const { onArrival } of arrived) onArrival?.();
}

/** Whether all messages after this number are still there, so that the client can continue its session. */
export function canResume(session: Session, number: number): boolean {
  const first = session.waiting[0]?.number ?? session.sent + 1;
  return number <= session.sent && number + 1 >= first;
}
