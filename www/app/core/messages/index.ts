import type { AppMessages } from './app.ts';
import type { CallMessages } from './calls.ts';
import type { ChannelMessages } from './channels.ts';
import type { ChatMessages } from './chat.ts';
import type { HostMessages, NewsForHost } from './host.ts';
import type { PageMessages } from './pages.ts';
import type { PeopleMessages } from './people.ts';
import type { StatusMessages } from './status.ts';

/**
 * All that is said on the bus: each message's name, with its fields. A new message is a line in its subject's file.
 * What a model tells of itself has a `type` as well, for the kind of change.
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

/** The fields of a message that has none. */
export interface Bare {
  type?: never;
}

export type MessageName = keyof Messages;

/** Any message as it is sent. A `switch` on its name gives each case the fields of its own. */
export type Message = { [Name in MessageName]: { name: Name } & Messages[Name] }[MessageName];

export type MessageOf<Name extends MessageName> = Extract<Message, { name: Name }>;
