import { greatestRoomId } from '../core/utils/chat-rows.ts';
import type { ChatConversation, ChatMessage, ConversationSummary } from './datastore.ts';

/** A stored chat message with the logins that took part when it was written. */
export interface MessageRow {
  seqno: number;
  message: ChatMessage;
  participants: string[];
}

const chatTexts = new Set(['msg', 'chatMessage', 'chat_conv_cleared']);

/** A conversation as it is now read: earlier versions kept the latest room alone. */
export function inCurrentForm(conversation: ChatConversation): ChatConversation {
  const { latestRoomId, roomIds } = conversation;
  const rooms = typeof latestRoomId === 'number' ? [latestRoomId] : (roomIds ?? []);
  return { ...conversation, roomIds: rooms, latestRoomId: greatestRoomId(rooms) };
}

/** Adds the next message, in the order in which they were stored. */
export function summarise(
  summaries: Record<number, ConversationSummary>,
  { message, participants }: Pick<MessageRow, 'message' | 'participants'>,
): void {
  const { convId, from, _messageType: type = '' } = message;
  if (!convId || !from) return;
  const summary = (summaries[convId] ??= { numMessages: 0, numUnread: 0 });
  summary.participants = participants;
  summary.lastMessage = message;
  summary.numMessages++;
  if (chatTexts.has(type)) summary.lastChatMessage = message;
  if (type === 'joined') summary.isGroupChat = true;
  if (!message._read && type !== 'joined' && type !== 'left') summary.numUnread++;
}
