import { accountOf } from './account.ts';
import { findPerson, type Company } from './company.ts';
import type { Person } from './people.ts';
import { send, type Session } from './sessions.ts';

export interface Room {
  id: string;
  members: Set<Person>;
  /** The last text: its author, and its time in ms. */
  last?: { from: Person; time: number; text: string };
  /** Called when somebody reads the texts: they tell the authors that these have arrived. */
  unread: (() => void)[];
}

export interface ChatMessage {
  roomId: string;
  from: string;
  time: number;
  message: string;
  messageId: string;
}

/** The longest text in characters, without line breaks. */
export const longestText = 650;

let lastNumber = 0;

/**
 * The next number for a room. It also rises from one start to the next, as clients take the room with the
 * greatest number for the newest.
 */
function nextNumber(): number {
  return (lastNumber = Math.max(Date.now(), lastNumber + 1));
}

/** Whether the person has a real client and acts for themselves. All others are played. */
export function hasClient(company: Company, person: Person): boolean {
  return [...company.sessions].some((session) => session.person === person);
}

/** Whether the person's chats arrive. A client that has its chat on the cloud alone takes none from the server. */
export function isReachable(company: Company, person: Person): boolean {
  const isOnCloud = !person.isOffCloud && accountOf(company, person).info.ferrunEnabledOnServer !== false;
  const isElsewhere = company.chat === 'cloud' && isOnCloud && hasClient(company, person);
  return person.now.signedIn && !isElsewhere;
}

/** How the server names somebody: in capitals, which mean the same. */
const nameOf = ({ address }: Person) => address.toUpperCase();

const isGroup = ({ members }: Room) => members.size > 2;
const othersIn = ({ members }: Room, person: Person) => [...members].filter((member) => member !== person);

function sessionsOf(company: Company, person: Person): Session[] {
  return [...company.sessions].filter((session) => session.person === person && session.services.has('chat'));
}

/** Sends a chat message to every client on which the person registered for chat. */
export function tell(
  company: Company,
  person: Person,
  service: string,
  message: object,
  onArrival?: () => void,
) {
  for (const session of sessionsOf(company, person))
    send(session, { source: 'chat', service, message }, onArrival);
}

function tellRoom(session: Session, room: Room, corrId?: number): void {
  const to = nameOf(othersIn(room, session.person)[0]!);
  // A room keeps its id, and a request its own, but the server writes both in its own way.
  const groupChat = String(isGroup(room));
  const message = { roomId: Number(room.id), corrId: corrId && String(corrId), groupChat, to };
  send(session, { source: 'chat', service: 'chatRoomCreated', message });
}

function tellMembers(session: Session, room: Room): void {
  for (const member of isGroup(room) ? room.members : []) {
    const message = { roomId: room.id, user: nameOf(member) };
    send(session, { source: 'chat', service: 'addChatRoomParticipant', message });
  }
}

function announce(session: Session, room: Room, corrId?: number): void {
  tellRoom(session, room, corrId);
  tellMembers(session, room);
}

/** Tells a client that registers again of its person's rooms. */
export function announceRooms(company: Company, session: Session): void {
  for (const room of company.rooms.values()) if (room.members.has(session.person)) announce(session, room);
}

function addRoom(company: Company, members: Person[]): Room {
  const room: Room = { id: String(nextNumber()), members: new Set(members), unread: [] };
  company.rooms.set(room.id, room);
  return room;
}

/**
 * Opens a room for the person and the people whom they have named. People who can't be reached are left out. If
 * nobody is left, it is refused.
 */
export function openRoom(company: Company, person: Person, corrId: number, to: string): void {
  const others = to
    .split(',')
    .map((login) => findPerson(company, login))
    .filter((other) => other && isReachable(company, other) && other !== person) as Person[];
  if (!others.length)
    return tell(company, person, 'chatRoomRemoved', { roomId: String(nextNumber()), corrId });
  const room = addRoom(company, [person, ...others]);
  for (const member of room.members) {
    for (const session of sessionsOf(company, member))
      announce(session, room, member === person ? corrId : undefined);
  }
}

export function join(company: Company, room: Room, person: Person): void {
  if (!isReachable(company, person) || room.members.has(person)) return;
  for (const member of room.members) {
    tell(company, member, 'addChatRoomParticipant', { roomId: room.id, user: nameOf(person) });
  }
  room.members.add(person);
  for (const session of sessionsOf(company, person)) announce(session, room);
}

export function leave(company: Company, room: Room, person: Person): void {
  room.members.delete(person);
  for (const member of room.members) {
    tell(company, member, 'removeChatRoomParticipant', { roomId: room.id, user: nameOf(person) });
  }
  if (room.members.size < 2) endRoom(company, room);
}

export function endRoom(company: Company, room: Room): void {
  company.rooms.delete(room.id);
  for (const member of room.members) tell(company, member, 'chatRoomRemoved', { roomId: room.id });
}

/**
 * Sends a message to everybody in the room, including the author. The author is told that it has arrived when
 * somebody else's client has acknowledged it, or a played colleague has read it.
 */
export function say(company: Company, room: Room, author: Person, message: ChatMessage): void {
  const others = othersIn(room, author);
  if (!others.some((other) => isReachable(company, other))) return endRoom(company, room);
  room.last = { from: author, time: Date.now(), text: message.message };
  let isTold = false;
  const onArrival = () => {
    const status = { id: message.messageId, state: 'DELIVERED', roomId: room.id, type: 'DELIVERY' };
    if (!isTold) tell(company, author, 'chatMessageStatus', status);
    isTold = true;
  };
  tell(company, author, 'chatMessage', message);
  for (const other of others) tell(company, other, 'chatMessage', message, onArrival);

  const played = others.filter((other) => other.now.signedIn && !hasClient(company, other));
  if (played.some(({ now }) => !now.away)) return onArrival();
  if (!played.length) return;
  if (room.unread.push(onArrival) === 1 && !isGroup(room)) {
    tell(
      company,
      author,
      'autoReplyChatMessage',
      textOf(room, played[0]!, 'I’m away from my desk just now.'),
    );
  }
}

export function textOf(room: Room, author: Person, message: string): ChatMessage {
  const time = nextNumber();
  return { roomId: room.id, from: nameOf(author), time, message, messageId: String(time) };
}

export function showTyping(company: Company, room: Room, person: Person, indicator: 'TYPING' | 'IDLE'): void {
  for (const other of othersIn(room, person)) {
    tell(company, other, 'chatTypeIndicationMessage', { from: nameOf(person), roomId: room.id, indicator });
  }
}

/** The rooms of exactly these people, the newest last. */
export function roomsOf(company: Company, people: Person[]): Room[] {
  return [...company.rooms.values()].filter(
    ({ members }) => members.size === people.length && people.every((person) => members.has(person)),
  );
}

/** The author's room with these people, or a new one. */
export function roomWith(company: Company, author: Person, readers: Person[]): Room {
  const absent = readers.find((reader) => !isReachable(company, reader));
  if (absent) throw new Error(`${absent.firstName} can't be reached by the server's chat`);
  const known = roomsOf(company, [author, ...readers]).at(-1);
  if (!known) openRoom(company, author, nextNumber(), readers.map(({ address }) => address).join());
  const room = roomsOf(company, [author, ...readers]).at(-1);
  if (!room) throw new Error('Nobody writes to themselves');
  return room;
}

/** Has a colleague write to one person or to several. */
export function write(company: Company, author: Person, readers: Person[], text: string): void {
  const room = roomWith(company, author, readers);
  say(company, room, author, textOf(room, author, text));
}

/** Makes a group whose first text arrives before the names of its members. */
export function writeEarly(company: Company, author: Person, readers: Person[], text: string): void {
  const room = addRoom(company, [author, ...readers]);
  const sessions = [...room.members].flatMap((member) => sessionsOf(company, member));
  for (const session of sessions) tellRoom(session, room);
  say(company, room, author, textOf(room, author, text));
  for (const session of sessions) tellMembers(session, room);
}
