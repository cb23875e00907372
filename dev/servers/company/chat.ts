import { randomUUID } from 'node:crypto';
import { findPerson, type Company } from './company.ts';
import type { Person } from './people.ts';
import { send } from './sessions.ts';

export interface Room {
  id: string;
  members: Set<Person>;
  isGroup: boolean;
  /** Who wrote last, and when (ms). */
  last?: { from: Person; time: number; text: string };
}

export interface ChatMessage {
  roomId: string;
  from: string;
  time: number;
  message: string;
  messageId: string;
}

/** Sends a chat message to every client on which the person registered for chat. */
export function tell(company: Company, person: Person, service: string, message: object): void {
  for (const session of company.sessions) {
    if (session.person === person && session.services.has('chat')) {
      send(session, { source: 'chat', service, message });
    }
  }
}

/**
 * Opens a room for the person and whom they named. A single colleague who isn't signed in refuses it;
 * from a group such people are left out.
 */
export function openRoom(company: Company, person: Person, corrId: number, to: string): void {
  const others = to
    .split(',')
    .map((login) => findPerson(company, login))
    .filter((other) => other?.now.signedIn && other !== person) as Person[];
  const id = `r${randomUUID().slice(0, 8)}`;
  if (!others.length) {
    tell(company, person, 'chatRoomRemoved', { roomId: id, corrId });
    return;
  }
  const room: Room = { id, members: new Set([person, ...others]), isGroup: to.includes(',') };
  company.rooms.set(id, room);
  for (const member of room.members) {
    const other = member === person ? others[0]! : person;
    const message = { roomId: id, corrId, groupChat: room.isGroup, to: other.address };
    tell(company, member, 'chatRoomCreated', message);
    if (room.isGroup) introduce(company, room, member);
  }
}

/** Names everybody in a group to one of its members. */
function introduce(company: Company, room: Room, member: Person): void {
  for (const { address } of room.members) {
    tell(company, member, 'addChatRoomParticipant', { roomId: room.id, user: address });
  }
}

export function join(company: Company, room: Room, person: Person): void {
  room.members.add(person);
  room.isGroup = true;
  const [first] = room.members;
  const created = { roomId: room.id, corrId: Date.now(), groupChat: true, to: first!.address };
  tell(company, person, 'chatRoomCreated', created);
  introduce(company, room, person);
  for (const member of room.members) {
    if (member !== person) {
      tell(company, member, 'addChatRoomParticipant', { roomId: room.id, user: person.address });
    }
  }
}

export function leave(company: Company, room: Room, person: Person): void {
  room.members.delete(person);
  for (const member of room.members) {
    tell(company, member, 'removeChatRoomParticipant', { roomId: room.id, user: person.address });
  }
  if (room.members.size < 2) company.rooms.delete(room.id);
}

/** Brings a message to everybody in the room, its author included, who hears that it arrived. */
export function say(company: Company, room: Room, author: Person, message: ChatMessage): void {
  room.last = { from: author, time: Date.now(), text: message.message };
  for (const member of room.members) tell(company, member, 'chatMessage', message);
  tell(company, author, 'chatMessageStatus', {
    id: message.messageId,
    state: 'DELIVERED',
    roomId: room.id,
    type: 'DELIVERY',
  });
}

/** Lets a colleague write to a person, in the room that the two have or in a new one. */
export function write(company: Company, author: Person, reader: Person, text: string): void {
  if (!roomOfTwo(company, author, reader)) openRoom(company, author, Date.now(), reader.address);
  const room = roomOfTwo(company, author, reader);
  if (!room) throw new Error(`${reader.firstName} isn't signed in`);
  const time = Date.now();
  const messageId = String(time);
  say(company, room, author, { roomId: room.id, from: author.address, time, message: text, messageId });
}

function roomOfTwo(company: Company, one: Person, other: Person): Room | undefined {
  return [...company.rooms.values()].find(
    ({ members, isGroup }) => !isGroup && members.has(one) && members.has(other),
  );
}
