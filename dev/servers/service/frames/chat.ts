import { join, leave, openRoom, say, tell, type ChatMessage, type Room } from '../../company/chat.ts';
import { findPerson } from '../../company/company.ts';
import { send } from '../../company/sessions.ts';
import type { FrameContext, Frames } from './frame.ts';

export const chatFrames: Frames = {
  'chat registerChatService': ({ session }) => {
    session.services.add('chat');
    send(session, { source: 'chat', service: 'registeredChatService', message: {} });
  },
  'chat createChatRoom': ({ company, session, message }) =>
    openRoom(company, session.person, message.corrId, message.to),
  'chat chatMessage': (context) => {
    const { company, session, message } = context;
    const room = roomOf(context);
    if (!room) return;
    if (message.from !== session.person.address) {
      return company.log(`${session.person.login} writes as ${message.from}`);
    }
    say(company, room, session.person, message as ChatMessage);
  },
  'chat addChatRoomParticipant': (context) => {
    const person = findPerson(context.company, context.message.user);
    const room = roomOf(context);
    if (room && person) join(context.company, room, person);
  },
  'chat removeMeMessage': (context) => {
    const room = roomOf(context);
    if (room) leave(context.company, room, context.session.person);
  },
  'chat chatTypeIndicationMessage': (context) => {
    const { company, session, message } = context;
    for (const member of roomOf(context)?.members ?? []) {
      if (member !== session.person) tell(company, member, 'chatTypeIndicationMessage', message);
    }
  },
};

/** The room that the message names. A client that isn't in it, or no longer, hears that it is gone. */
function roomOf({ company, session, message }: FrameContext): Room | undefined {
  const room = company.rooms.get(message.roomId);
  if (room?.members.has(session.person)) return room;
  tell(company, session.person, 'chatRoomRemoved', { roomId: message.roomId });
  return undefined;
}
