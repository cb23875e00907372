import type { WebSocket } from 'ws';
import { holderOf } from '../company/channels.ts';
import type { Company } from '../company/company.ts';
import { attendeeOf, type Meet } from '../company/meets.ts';
import type { Person } from '../company/people.ts';
import { takeSeat } from '../conferencing/room.ts';
import { Refusal } from '../front/messages.ts';
import { frameOf } from './live.ts';

// Meets that the service runs itself. They are started and ended at the service server, like those of the
// conferencing server.

export function meetsOf({ conferencing }: Company, person: Person): Meet[] {
  return [...conferencing.meets.values()].filter((meet) => meet.isServices && attendeeOf(meet, person));
}

export function meetOf(company: Company, person: Person, id: unknown): Meet {
  const meet = meetsOf(company, person).find((each) => each.id === id);
  if (!meet) throw new Refusal(404, 'There is no such meet');
  return meet;
}

export function meetRecord({ id, name, leader, attendees, hasEndedInRoom }: Meet): object {
  return {
    session_key: id,
    topic: name,
    status: hasEndedInRoom ? 'SESSION_ENDED' : 'SESSION_STARTED',
    // Addresses stand as the users have typed them.
    participants: attendees.map(({ address, person }) => ({
      unique_id: address.toUpperCase(),
      host: person === leader,
    })),
  };
}

/** The socket of the room's page. Its first frame has the token and the meet's key. */
export function serveRoom(company: Company, socket: WebSocket): void {
  socket.on('error', () => socket.terminate());
  socket.once('message', (data) => {
    const { token, meet: id } = frameOf(String(data));
    try {
      const person = holderOf(company.collaboration, token);
      if (!person) throw new Refusal(401, 'invalid_token');
      admit(meetOf(company, person, id), person, socket);
    } catch (error) {
      const { status = 400, message } = error as Refusal;
      sendLast(socket, { type: 'error', error_code: status, error_message: message });
    }
  });
}

function admit(meet: Meet, person: Person, socket: WebSocket): void {
  if (meet.hasEndedInRoom) return sendLast(socket, { type: 'ended' });
  const { personalId, name } = attendeeOf(meet, person)!;
  const isHost = person === meet.leader;
  socket.send(JSON.stringify({ type: 'admitted', topic: meet.name, isHost }));
  takeSeat(meet.room, socket, personalId, name);
  socket.on('message', (data) => {
    if (!isHost || frameOf(String(data)).type !== 'end') return;
    meet.hasEndedInRoom = true;
    for (const each of meet.room.keys()) sendLast(each, { type: 'ended' });
  });
}

function sendLast(socket: WebSocket, frame: object): void {
  socket.send(JSON.stringify(frame));
  socket.close();
}
