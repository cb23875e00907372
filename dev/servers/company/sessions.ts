import type { Person } from './people.ts';

/** The web socket that a session has at the moment. */
export interface Link {
  send(text: string): void;
  close(): void;
}

/** What the server keeps of one client of one person, also while its link is down. */
export interface Session {
  person: Person;
  /** Tells a person's devices apart. */
  key: string;
  client: string;
  since: Date;
  link?: Link;
  /** Takes the chat frames that find no link. They wait for it all the same. */
  pushChat?(frame: string): void;
  /** The number of the message sent last. */
  sent: number;
  /** Sent, but not yet acknowledged: what a returning client gets again. */
  waiting: { number: number; text: string; onArrival?: (() => void) | undefined }[];
  /** What the client registered for; it gets nothing else. */
  services: Set<string>;
  /** The logins whose presence it watches, each with the wish for details. */
  watching: Map<string, boolean>;
  limit: number;
}

/** Beyond this, a client that stays away has missed too much to go on where it was. */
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

/** Sends a numbered message, now or when the client is back. */
export function send(session: Session, message: object, onArrival?: () => void): void {
  const number = ++session.sent;
  const text = JSON.stringify({ ...message, wspSeq: number });
  session.waiting.push({ number, text, onArrival });
  if (session.waiting.length > maxWaiting) session.waiting.shift();
  if (session.link) session.link.send(text);
  else if ('source' in message && message.source === 'chat') session.pushChat?.(text);
}

/** The client has everything up to this number. */
export function acknowledge(session: Session, number: number): void {
  const next = session.waiting.findIndex((message) => message.number > number);
  const arrived = session.waiting.splice(0, next < 0 ? session.waiting.length : next);
  for (const { onArrival } of arrived) onArrival?.();
}

/** Whether every message after this number is still there, so that the client can go on. */
export function canResume(session: Session, number: number): boolean {
  const first = session.waiting[0]?.number ?? session.sent + 1;
  return number <= session.sent && number + 1 >= first;
}
