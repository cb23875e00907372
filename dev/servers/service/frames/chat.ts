import {
  announceRooms,
  join,
  leave,
  longestText,
  openRoom,
  say,
  showTyping,
  tell,
  type ChatMessage,
  type Room,
} from '../../company/chat.ts';
import { findPerson } from '../../company/company.ts';
import { send } from '../../company/sessions.ts';
import type { FrameContext, Frames } from './frame.ts';

export const chatFrames: Frames = {
  'chat registerChatService': ({ company, session }) => {
    const isFresh = !session.services.has('chat');
    session.services.add('chat');
    send(session, { source: 'chat', service: 'registeredChatService', message: {} });
    if (isFresh) announceRooms(company, session);
  },
  'chat createChatRoom': ({ company, session, message }) =>
    openRoom(company, session.person, message.corrId, message.to),
  'chat chatMessage': (context) => {
    const { company, session, message } = context;
    const room = roomOf(context);
    if (!room || !isOwn(context)) return;
    if (message.message.replace(/[\r\n]/g, '').length > longestText) {
      company.log(`${session.person.login} writes more than ${longestText} characters`);
    } else if (company.textsToSwallow > 0) {
      company.textsToSwallow--;
    } else {
      say(company, room, session.person, message as ChatMessage);
    }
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
    const room = roomOf(context);
    const indicator = message.indicator === 'TYPING' ? 'TYPING' : 'IDLE';
    if (room && isOwn(context)) showTyping(company, room, session.person, indicator);
  },
};

/** Whether the message names its sender correctly: nobody may write as somebody else. */
function isOwn({ company, session, message }: FrameContext): boolean {
  if (message.from === session.person.address) return true;
  company.log(`${session.person.login} writes as ${message.from}`);
  return false;
}

/** The room that the message names. A client that isn't in it is told that it is gone. */
function roomOf({ company, session, message }: FrameContext): Room | undefined {
  const room = company.rooms.get(String(message.roomId));
  if (room?.members.has(session.person)) return room;
  tell(company, session.person, 'chatRoomRemoved', { roomId: message.roomId });
  return undefined;
}
