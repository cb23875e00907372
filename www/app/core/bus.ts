import { LOG } from './log.ts';
import type { Message, MessageName, MessageOf, Messages } from './messages/index.ts';
import { steadyTimeout } from './steady-clock.ts';

export type { Message, MessageName };

export interface MessageListener {
  onMessage(message: Message): void;
}

export type MessageHandler = (message: Message) => void;

/** One delivery's way through a list. */
interface Walk<T> {
  next: number;
  /** Who was served and then removed: adding it again must not serve it twice. */
  left: Set<T>;
}

/**
 * A list that may change while it is walked: who was added meanwhile is reached, who was removed is not,
 * and everybody else is reached once.
 */
class Receivers<T> {
  private readonly entries: T[] = [];
  /** The newest last: a receiver may send a message of its own. */
  private readonly walks: Walk<T>[] = [];

  add(entry: T): void {
    if (!this.entries.includes(entry)) this.entries.push(entry);
  }

  remove(entry: T): void {
    const position = this.entries.indexOf(entry);
    if (position < 0) return;
    this.entries.splice(position, 1);
    for (const walk of this.walks) {
      if (position >= walk.next) continue;
      walk.next--;
      walk.left.add(entry);
    }
  }

  each(visit: (entry: T) => void): void {
    const walk: Walk<T> = { next: 0, left: new Set() };
    this.walks.push(walk);
    while (walk.next < this.entries.length) {
      const entry = this.entries[walk.next++]!;
      if (!walk.left.has(entry)) visit(entry);
    }
    this.walks.pop();
  }
}

const objects = new Receivers<MessageListener>();
const functions = new Receivers<MessageHandler>();

/** The last audience of every message; the view runner puts its tree here. */
let viewTree: MessageHandler = () => {};

/** The one channel by which the parts of the app tell each other what happened. */
export const Messenger = {
  addAppMessageListener(listener: MessageListener): void {
    if (listener) objects.add(listener);
  },
  removeAppMessageListener(listener: MessageListener): void {
    objects.remove(listener);
  },
  addAppMessageListenerFunc(handler: MessageHandler): void {
    if (typeof handler === 'function') functions.add(handler);
  },
  removeAppMessageListenerFunc(handler: MessageHandler): void {
    functions.remove(handler);
  },

  /** Delivers at once: listener objects, listener functions, then the views. */
  sendBroadcastMessage(message: Message): void {
    objects.each((listener) => guarded('callback', () => listener.onMessage(message)));
    functions.each((handler) => guarded('callback func', () => handler(message)));
    viewTree(message);
  },

  /** Delivers after the current work has finished. */
  postBroadcastMessage(message: Message): void {
    const deliver = () => Messenger.sendBroadcastMessage(message);
    // A hidden page's own timers may be late by seconds, and a call may be ringing.
    if (globalThis.document?.hidden) steadyTimeout(deliver, 0);
    else setTimeout(deliver, 0);
  },

  setViewTree(deliver: MessageHandler): void {
    viewTree = deliver;
  },
};

function guarded(receiver: string, deliver: () => void): void {
  try {
    deliver();
  } catch (error) {
    LOG.trace(error);
    LOG.e('Messenger', `sendBroadcastMessage() ${receiver} error: ${error}`);
  }
}

/**
 * Hears every message called `name` until the signal ends: `bus.on('resize', redraw, view.signal)`.
 * Without a signal it hears them as long as the page lives, as models do.
 */
export function on<Name extends MessageName>(
  name: Name,
  handler: (message: MessageOf<Name>) => void,
  signal?: AbortSignal,
): void {
  if (signal?.aborted) return;
  const listener = (message: Message) => {
    if (message.name === name) handler(message as MessageOf<Name>);
  };
  functions.add(listener);
  signal?.addEventListener('abort', () => functions.remove(listener), { once: true });
}

/** A listener as a table, by the names of the messages that it takes. */
export type Handlers = { [Name in MessageName]?: (message: MessageOf<Name>) => unknown };

export function dispatch(message: Message, handlers: Handlers): void {
  const table: Partial<Record<string, (message: never) => unknown>> = handlers;
  if (Object.hasOwn(table, message.name)) table[message.name]?.(message as never);
}

/** Left out for a message that can do without. */
type Fields<Name extends MessageName> = {} extends Messages[Name] ? [Messages[Name]?] : [Messages[Name]];

/** A broadcast by its name, heard before this returns. */
export function send<Name extends MessageName>(name: Name, ...[fields]: Fields<Name>): void {
  Messenger.sendBroadcastMessage({ name, ...fields } as Message);
}

/** A broadcast by its name, heard later. */
export function post<Name extends MessageName>(name: Name, ...[fields]: Fields<Name>): void {
  Messenger.postBroadcastMessage({ name, ...fields } as Message);
}
