import { randomBytes } from 'node:crypto';
import type { Change } from './changes.ts';
import { never, now } from './clock.ts';
import { conversationOf, shown } from './room-records.ts';
import type { Grant } from './tokens.ts';
import { badRequest, notFound, Refusal } from './wire.ts';

export interface Member {
  conversationId: string;
  accountId: string;
  userId: string;
  status: string;
  conversationVisibility: string;
  lastReadMessageDate: string;
  createdOn: string;
  modifiedOn: string;
  modifiedBy: string;
}

export interface Reaction {
  reactionId: string;
  reaction: string;
  createdBy: string;
  conversationId: string;
  messageId: string;
}

export interface Message {
  messageId: string;
  conversationId: string;
  accountId: string;
  body: string;
  contentType: string;
  fallbackText?: string;
  tag?: string;
  createdBy: string;
  createdOn: string;
  modifiedBy: string;
  /** Equal to `createdOn` until the message is edited: clients show the difference. */
  modifiedOn: string;
  reactions: Reaction[];
}

export interface File {
  type: string;
  bytes: Buffer;
  meta: {
    name: string;
    displayName?: string;
    length: number;
    conversationId: string;
    createdBy: string;
    createdOn: string;
  };
}

/** A conversation with all that is in it. */
export interface Room {
  record: {
    conversationId: string;
    accountId: string;
    stream: boolean;
    name?: string;
    visibility?: string;
    createdBy: string;
    createdOn: string;
    modifiedOn: string;
  };
  members: Map<string, Member>;
  /** Oldest first. */
  messages: Message[];
  files: Map<string, File>;
  tags: Map<string, { id: string; value?: string }>;
}

export type Posted = Partial<Pick<Message, 'body' | 'contentType' | 'fallbackText' | 'tag'>>;

const hex = (bytes: number) => randomBytes(bytes).toString('hex');

/** Every conversation of the platform, and who may do what in it. Its members hear of each change. */
export class Rooms {
  #rooms = new Map<string, Room>();
  #publish: (change: Change, userIds: Set<string>) => void;

  constructor(publish: (change: Change, userIds: Set<string>) => void) {
    this.#publish = publish;
  }

  /** Tells the members of a change; the path is that of the changed resource below the conversation. */
  tell({ record, members }: Room, method: string, path: string, content?: object): void {
    const subject = `/2017-09-01/conversations/${record.conversationId}${path}`;
    const change = { topic: 'platform-api-conversations', method, subject, content };
    this.#publish(change, new Set(members.keys()));
  }

  /** Those that somebody belongs to, the liveliest first. */
  of(userId: string): Room[] {
    const mine = [...this.#rooms.values()].filter(({ members }) => members.has(userId));
    return mine.sort((a, b) => lastActivity(b).localeCompare(lastActivity(a)));
  }

  find(conversationId: string): Room {
    const room = this.#rooms.get(conversationId);
    if (!room) throw notFound('Conversation');
    return room;
  }

  /** The room, for somebody who was let in. Clients know this refusal by its text. */
  enter(conversationId: string, { userId }: Grant): Room {
    const room = this.find(conversationId);
    if (room.members.get(userId)?.status === 'ACCEPTED') return room;
    throw new Refusal(403, 'Forbidden', 'User is not an accepted participant of the conversation');
  }

  /** The chat of exactly these people, which there is once. */
  chatOf(userIds: string[], creator: Grant): { room: Room; isNew: boolean } {
    const wanted = new Set([...userIds, creator.userId]);
    const same = [...this.#rooms.values()].find(
      ({ record, members }) =>
        !record.stream && members.size === wanted.size && [...wanted].every((userId) => members.has(userId)),
    );
    if (same) return { room: same, isNew: false };
    const room = this.#add(creator, { stream: false });
    for (const userId of wanted) this.#enrol(room, userId, creator, 'ACCEPTED');
    this.tell(room, 'POST', '', conversationOf(room));
    return { room, isNew: true };
  }

  stream(name: string, visibility: string, creator: Grant): Room {
    this.#refuseTaken(name);
    const room = this.#add(creator, { stream: true, name, visibility });
    this.#enrol(room, creator.userId, creator, 'ACCEPTED');
    this.tell(room, 'POST', '', conversationOf(room));
    return room;
  }

  rename(room: Room, name: string): void {
    if (!room.record.stream) throw badRequest('A chat has no name');
    if (name !== room.record.name) this.#refuseTaken(name);
    Object.assign(room.record, { name, modifiedOn: now() });
    this.tell(room, 'PUT', '', conversationOf(room));
  }

  delete(room: Room): void {
    this.#rooms.delete(room.record.conversationId);
    this.tell(room, 'DELETE', '');
  }

  join(room: Room, userId: string, by: Grant, status = 'ACCEPTED'): Member {
    const member = this.#enrol(room, userId, by, status);
    this.tell(room, 'POST', `/participants/${userId}`, member);
    return member;
  }

  #enrol({ record, members }: Room, userId: string, by: Grant, status: string): Member {
    const { conversationId, accountId } = record;
    const createdOn = now();
    const member = {
      conversationId,
      accountId,
      userId,
      status,
      conversationVisibility: 'VISIBLE',
      lastReadMessageDate: never,
      createdOn,
      modifiedOn: createdOn,
      modifiedBy: by.userId,
    };
    members.set(userId, member);
    return member;
  }

  post(room: Room, { userId }: Grant, posted: Posted): Message {
    const { record, messages, members } = room;
    const createdOn = now();
    const message = {
      messageId: hex(12),
      conversationId: record.conversationId,
      accountId: record.accountId,
      body: '',
      contentType: 'text/plain',
      ...posted,
      createdBy: userId,
      createdOn,
      modifiedBy: userId,
      modifiedOn: createdOn,
      reactions: [],
    };
    messages.push(message);
    record.modifiedOn = createdOn;
    this.tell(room, 'POST', `/messages/${message.messageId}`, shown(message));
    for (const member of members.keys()) {
      if (record.stream && message.body.includes(`@${member}`))
        this.tell(room, 'POST', `/participants/${member}/mentions`, shown(message));
    }
    return message;
  }

  edit(room: Room, message: Message, { userId }: Grant, changes: Posted): object {
    Object.assign(message, changes, { modifiedBy: userId, modifiedOn: now() });
    this.tell(room, 'PUT', `/messages/${message.messageId}`, shown(message));
    return shown(message);
  }

  remove(room: Room, message: Message): void {
    room.messages.splice(room.messages.indexOf(message), 1);
    this.tell(room, 'DELETE', `/messages/${message.messageId}`);
  }

  /** Clients tell streams from chats by the "-" in the id. */
  #add({ userId, accountId }: Grant, kind: { stream: boolean; name?: string; visibility?: string }): Room {
    const createdOn = now();
    const conversationId = kind.stream ? `${hex(8)}-${hex(4)}` : hex(12);
    const record = {
      conversationId,
      accountId,
      ...kind,
      createdBy: userId,
      createdOn,
      modifiedOn: createdOn,
    };
    const room = { record, members: new Map(), messages: [], files: new Map(), tags: new Map() };
    this.#rooms.set(conversationId, room);
    return room;
  }

  #refuseTaken(name: string): void {
    const isTaken = [...this.#rooms.values()].some(({ record }) => record.name === name);
    if (isTaken) throw new Refusal(409, 'Conflict', 'The name is in use');
  }
}

const lastActivity = ({ record, messages }: Room) => messages.at(-1)?.createdOn ?? record.modifiedOn;
