import { greatestRoomId } from './chat-rows.ts';
import type { ChatConversation, ChatMessage, ConversationSummary } from './datastore.ts';

/** A stored chat message with the logins that took part when it was written. */
export interface MessageRow {
  seqno: number;
  message: ChatMessage;
  participants: string[];
}

const chatTexts = new Set(['msg', 'chatMessage', 'chat_conv_cleared']);

/** Brings a stored conversation into the current form: earlier versions kept only the latest room. */
export function inCurrentForm(conversation: ChatConversation): ChatConversation {
  const { latestRoomId, roomIds } = conversation;
  const rooms = typeof latestRoomId === 'number' ? [latestRoomId] : [roomIds ?? []].flat();
  return { ...conversation, roomIds: rooms, latestRoomId: greatestRoomId(rooms) };
}

/** Adds a message to its conversation's summary. Call it in the order in which the messages were stored. */
export function summarise(
  summaries: Record<number, ConversationSummary>,
  { message, participants }: Pick<MessageRow, 'message' | 'participants'>,
): void {
  // A row that is damaged, as an earlier version's may be, hides no other conversation.
  const { convId, from, _messageType: type = '' } = message ?? {};
  if (!convId || !from) return;
  const summary = (summaries[convId] ??= { numMessages: 0, numUnread: 0 });
  summary.participants = participants;
  summary.lastMessage = message;
  summary.numMessages++;
  if (chatTexts.has(type)) summary.lastChatMessage = message;
  if (type === 'joined') summary.isGroupChat = true;
  if (!message._read && type !== 'joined' && type !== 'left') summary.numUnread++;
}
