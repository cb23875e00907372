import { randomBytes, randomUUID } from 'node:crypto';
import type { Change } from './changes.ts';
import { never, now } from './clock.ts';
import { conversationOf, shown } from './room-records.ts';
import type { Grant } from './tokens.ts';
import { badRequest, notFound, Refusal } from './wire.ts';

interface Member {
  conversationId: string;
  accountId: string;
  userId: string;
  status: string;
  /** "SMS" for one who is reached by text message; the user id is then their number. */
  participantType?: string;
  /** Who has no account brings a name along. */
  _embedded?: { users: { name: string } };
  conversationVisibility: string;
  lastReadMessageDate: string;
  createdOn: string;
  modifiedOn: string;
  modifiedBy: string;
}

interface Reaction {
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
  parentMessageId?: string;
  reactions: Reaction[];
  /** By language. */
  translations?: Map<string, string>;
}

interface File {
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
    /** The service tells in it who comes and goes, and what else changes. */
    generateSystemMessages: boolean;
    createdBy: string;
    createdOn: string;
    modifiedOn: string;
  };
  members: Map<string, Member>;
  /** Oldest first. */
  messages: Message[];
  /** Lists that lag still hold them. */
  removed: { message: Message; time: number }[];
  files: Map<string, File>;
  tags: Map<string, { id: string; value?: string }>;
}

type Posted = Partial<Pick<Message, 'body' | 'contentType' | 'fallbackText' | 'tag' | 'parentMessageId'>>;

const hex = (bytes: number) => randomBytes(bytes).toString('hex');

/** Every conversation of the platform, and who may do what in it. Its members hear of each change. */
export class Rooms {
  /** Milliseconds by which lists of messages lag behind the changes. */
  lag = 0;
  /** Services that read what is posted in a room. */
  readonly readers = new WeakMap<Room, (message: Message) => void>();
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

  /** The messages as a list has them, newest first and without replies. */
  listed({ messages, removed }: Room): Message[] {
    const listed = messages.filter(({ parentMessageId }) => !parentMessageId).reverse();
    if (!this.lag) return listed;
    const known = Date.now() - this.lag;
    return [...listed, ...removed.filter(({ time }) => time > known).map(({ message }) => message)]
      .filter(({ createdOn }) => Date.parse(createdOn) <= known)
      .sort((a, b) => b.createdOn.localeCompare(a.createdOn));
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

  /** The record is also for the invited, and a public stream's for every colleague: they may want to come in. */
  visit(conversationId: string, visitor: Grant): Room {
    const room = this.find(conversationId);
    const status = room.members.get(visitor.userId)?.status;
    const isOpen = room.record.visibility === 'PUBLIC' && room.record.accountId === visitor.accountId;
    return status === 'INVITED' || (isOpen && !status) ? room : this.enter(conversationId, visitor);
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

  stream(name: string, visibility: string, creator: Grant, generateSystemMessages = true, id?: string): Room {
    this.#refuseTaken(name);
    const room = this.#add(creator, { stream: true, name, visibility }, id);
    room.record.generateSystemMessages = generateSystemMessages;
    this.#enrol(room, creator.userId, creator, 'ACCEPTED');
    this.tell(room, 'POST', '', conversationOf(room));
    return room;
  }

  rename(room: Room, name: string, visibility = room.record.visibility): void {
    if (!room.record.stream) throw badRequest('A chat has no name');
    if (name !== room.record.name) this.#refuseTaken(name);
    Object.assign(room.record, { name, visibility, modifiedOn: now() });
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
      if (record.stream && userId !== 'system' && message.body.includes(`@${member}`))
        this.tell(room, 'POST', `/participants/${member}/mentions`, shown(message));
    }
    this.readers.get(room)?.(message);
    return message;
  }

  edit(room: Room, message: Message, { userId }: Grant, changes: Posted): object {
    message.translations = undefined;
    Object.assign(message, changes, { modifiedBy: userId, modifiedOn: now() });
    this.tell(room, 'PUT', `/messages/${message.messageId}`, shown(message));
    return shown(message);
  }

  remove(room: Room, message: Message): void {
    room.messages.splice(room.messages.indexOf(message), 1);
    room.removed.push({ message, time: Date.now() });
    this.tell(room, 'DELETE', `/messages/${message.messageId}`);
  }

  react(
    room: Room,
    { messageId, conversationId, reactions }: Message,
    { userId }: Grant,
    reaction: string,
  ): Reaction {
    const record = { reactionId: randomUUID(), reaction, createdBy: userId, conversationId, messageId };
    reactions.push(record);
    this.tell(room, 'POST', `/messages/${messageId}/reactions/${record.reactionId}`, record);
    return record;
  }

  translate(room: Room, message: Message, languageCode: string, body: string): void {
    const { conversationId, messageId } = message;
    (message.translations ??= new Map()).set(languageCode, body);
    const content = { conversationId, messageId, languageCode, body };
    this.tell(room, 'POST', `/messages/${messageId}/translations/${languageCode}`, content);
  }

  type(room: Room, userId: string): void {
    const content = { conversationId: room.record.conversationId, userId, action: 'typing' };
    this.tell(room, 'POST', `/participants/${userId}/typing`, content);
  }

  changeMember(room: Room, member: Member, by: Grant, changes: Partial<Member>): Member {
    Object.assign(member, changes, { modifiedOn: now(), modifiedBy: by.userId });
    this.tell(room, 'PUT', `/participants/${member.userId}`, member);
    return member;
  }

  /** Lets somebody in, with a notice. */
  admit(room: Room, userId: string, by: Grant, status = 'ACCEPTED'): Member {
    const member = this.join(room, userId, by, status);
    if (userId === by.userId) this.announce(room, by, 'participant-join');
    else this.announce(room, by, 'participant-add', `@${userId}`);
    return member;
  }

  dismiss(room: Room, userId: string, by: Grant): void {
    // The one who is taken out hears of it too.
    this.tell(room, 'DELETE', `/participants/${userId}`);
    room.members.delete(userId);
    if (userId === by.userId) this.announce(room, by, 'participant-leave');
    else this.announce(room, by, 'participant-delete', `@${userId}`);
  }

  /** The platform's notice of what somebody did, in a room that has such. */
  announce(room: Room, by: Grant, lookupCode: string, ...more: string[]): Message | undefined {
    if (!room.record.generateSystemMessages) return undefined;
    const body = JSON.stringify({ lookupCode, data: [`@${by.userId}`, ...more] });
    return this.post(
      room,
      { ...by, userId: 'system' },
      { body, contentType: 'application/vnd.vorlund.system-message' },
    );
  }

  /** Clients tell streams from chats by the "-" in the id. */
  #add(
    { userId, accountId }: Grant,
    kind: { stream: boolean; name?: string; visibility?: string },
    id?: string,
  ): Room {
    const createdOn = now();
    const conversationId = id ?? (kind.stream ? `${hex(8)}-${hex(4)}` : hex(12));
    const record = {
      conversationId,
      accountId,
      ...kind,
      generateSystemMessages: kind.stream,
      createdBy: userId,
      createdOn,
      modifiedOn: createdOn,
    };
    const room = { record, members: new Map(), messages: [], removed: [], files: new Map(), tags: new Map() };
    this.#rooms.set(conversationId, room);
    return room;
  }

  #refuseTaken(name: string): void {
    const isTaken = [...this.#rooms.values()].some(({ record }) => record.name === name);
    if (isTaken) throw new Refusal(409, 'Conflict', 'The name is in use');
  }
}

const lastActivity = ({ record, messages }: Room) => messages.at(-1)?.createdOn ?? record.modifiedOn;
