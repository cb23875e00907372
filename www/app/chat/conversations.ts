import { send } from '../core/bus.ts';
import { nullFunc } from '../core/namespace.ts';
import { roof } from '../core/roof.ts';
import { greatestRoomId } from '../store/chat-rows.ts';
import { addressKey } from '../core/text/names.ts';
import type { ChatContent } from '../items/chat/chat-content.ts';
import { PRESENCE } from '../presence/index.ts';
import { DATASTORE } from '../store/datastore.ts';
import { getContactsFromParticipants, withUser, type People } from './participants.ts';
import type { ActiveRoom, ServerChatConversation } from './records.ts';
import { bestRoom, saveRooms } from './rooms.ts';
import { chat, newId, stored } from './state.ts';

export function conversationOf(convId: number | string | null | undefined): ServerChatConversation {
  const conversation = chat.conversations.get(Number(convId));
  if (!conversation) throw new Error('Conversation not found');
  return conversation;
}

/** The conversation of just these people; of several, the one in which something was said last. */
export function matchConversation(people: People, isGroupChat?: boolean): ServerChatConversation | undefined {
  const keyOf = (some: People) => withUser(some).map(addressKey).sort().join();
  const wanted = keyOf(people);
  const lastTime = ({ id }: ServerChatConversation) =>
    Number(chat.summaryCache.get(id)!.getLastActivityTime());
  return [...chat.conversations.values()]
    .filter(({ id }) => isGroupChat !== undefined && chat.summaryCache.get(id)?.isGroupChat === isGroupChat)
    .filter(({ participants }) => keyOf(participants) === wanted)
    .sort((a, b) => lastTime(b) - lastTime(a))[0];
}

/** Stores a conversation. If the disk is full, it is kept in memory only. */
export async function saveConversation(conversation: ServerChatConversation): Promise<void> {
  await stored(DATASTORE.updateChatConversation(conversation)).catch(nullFunc);
  chat.conversations.set(conversation.id, conversation);
}

/** From now on, the room's messages go into the conversation. */
export async function addRoomToConversation(room: ActiveRoom, convId: number): Promise<void> {
  const conversation = conversationOf(convId);
  const { roomIds: before = [], participants } = conversation;
  if (!before.includes(room.roomId)) {
    const roomIds = [...before, room.roomId];
    await saveConversation({ ...conversation, roomIds, latestRoomId: greatestRoomId(roomIds) });
  }
  Object.assign(room, { convId, participants });
  saveRooms();
}

/** Gives the room a conversation of its own, and answers its id. */
export async function createConversationForRoom(room: ActiveRoom, corrId = room.corrId): Promise<number> {
  const { roomId } = room;
  const participants = withUser(room.participants);
  const record = { participants, corrId, roomIds: [roomId], latestRoomId: roomId };
  const conversation = (await stored(DATASTORE.addChatConversation(record)).catch(() => ({
    ...record,
    id: newId(),
  }))) as ServerChatConversation;
  chat.conversations.set(conversation.id, conversation);
  await addRoomToConversation(room, conversation.id);
  const strangers = getContactsFromParticipants(participants).filter(
    (one) => !PRESENCE.getCachedPresence(one),
  );
  if (strangers.length) PRESENCE.replacePresence('chatCreate', strangers).catch(nullFunc);
  send('loadedItem');
  return conversation.id;
}

/** Finds the conversation that a page is to show. For people without one, makes one that no list holds yet. */
export function startChat(people: People | null, convId?: number | string | null): ChatContent {
  const participants = withUser(people ?? []);
  const isGroupChat = participants.length > 2;
  const found = convId
    ? chat.conversations.get(Number(convId))
    : matchConversation(participants, isGroupChat);
  if (convId && !found) throw new Error('Cannot start chat with invalid convId');
  chat.activeConvId = found?.id;
  const corrId = bestRoom(found?.id)?.corrId ?? correlate(found?.id ?? null);
  const summary =
    (found && chat.summaryCache.get(found.id)) ??
    new roof.ChatContent({ convId: found?.id ?? null, participants: found?.participants ?? participants });
  summary.corrId = corrId;
  return summary;
}

/** Makes the correlation id for a room request, and notes the conversation that it is for. */
export function correlate(convId: number | null): number {
  const corrId = newId();
  chat.correlations.set(String(corrId), convId);
  return corrId;
}
