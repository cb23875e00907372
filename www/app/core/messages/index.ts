import type { AppMessages } from './app.ts';
import type { CallMessages } from './calls.ts';
import type { ChannelMessages } from './channels.ts';
import type { ChatMessages } from './chat.ts';
import type { HostMessages, NewsForHost } from './host.ts';
import type { PageMessages } from './pages.ts';
import type { PeopleMessages } from './people.ts';
import type { StatusMessages } from './status.ts';

/**
 * All messages on the bus by their names, with their fields. Add a new message to the file of its subject.
 * Messages by which a model tells of itself also have a `type`, for the kind of change.
 */
export interface Messages
  extends
    AppMessages,
    PageMessages,
    HostMessages,
    NewsForHost,
    CallMessages,
    PeopleMessages,
    StatusMessages,
    ChatMessages,
    ChannelMessages {}

/** The fields of a message without fields. */
export interface Bare {
  type?: never;
}

export type MessageName = keyof Messages;

/** Any message as it is sent. In a `switch` on the name, each case has the right fields. */
export type Message = { [Name in MessageName]: { name: Name } & Messages[Name] }[MessageName];

export type MessageOf<Name extends MessageName> = Extract<Message, { name: Name }>;
