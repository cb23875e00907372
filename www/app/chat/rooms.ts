import { send } from '../core/bus.ts';
import { LOG } from '../core/log.ts';
import type { RoomId } from '../store/chat-rows.ts';
import { compareCodeUnits } from '../core/text/names.ts';
import { STORAGE } from '../store/storage.ts';
import { constants, TAG } from './constants.ts';
import type { ActiveRoom, CorrId } from './records.ts';
import { chat, logFailure, postChange, sendChatService } from './state.ts';

export function roomOf(roomId: RoomId | null | undefined): ActiveRoom | undefined {
  return roomId === undefined || roomId === null ? undefined : chat.activeChats.get(String(roomId));
}

export function roomsOf(convId: number): ActiveRoom[] {
  return [...chat.activeChats.values()].filter((room) => room.convId === convId);
}

/** The newest room of the conversation, else the newest that was made for the request. */
export function bestRoom(convId?: number | null, corrId?: CorrId): ActiveRoom | undefined {
  const rooms = [...chat.activeChats.values()].sort((a, b) => compareCodeUnits(`${b.roomId}`, `${a.roomId}`));
  return (
    rooms.find((room) => convId && room.convId === convId) ??
    rooms.find((room) => corrId && room.corrId === corrId)
  );
}

/** How the bus names a room. */
export function placeOf({ convId, corrId, roomId }: ActiveRoom) {
  return { convId, corrId, roomId };
}

export function saveRooms(): void {
  STORAGE.setActiveChats(Object.fromEntries(chat.activeChats)).catch(logFailure('The rooms were not stored'));
}

export async function loadRooms(): Promise<void> {
  const saved: Record<string, Partial<ActiveRoom>> = (await STORAGE.getActiveChats()) ?? {};
  chat.activeChats.clear();
  for (const [roomId, room] of Object.entries(saved)) {
    chat.activeChats.set(roomId, { roomId, participants: [], ...room });
  }
}

export async function clearAllActiveRooms(): Promise<void> {
  chat.activeChats.clear();
  await STORAGE.clearActiveChats();
  LOG.d(TAG, 'Cleared active chats.');
}

export function removeActiveRoom(room: ActiveRoom): void {
  chat.activeChats.delete(String(room.roomId));
  saveRooms();
  postChange({ type: constants.CHAT_CLOSED, ...placeOf(room) });
}

export function leaveRoom(roomId: RoomId): void {
  sendChatService('removeMeMessage', { roomId }, true);
  const room = roomOf(roomId);
  if (room) removeActiveRoom(room);
  else send('reloadChats');
}

/** Forgets the conversation's rooms until the next start, without a word to the server. */
export function clearActiveChats(convId: number): void {
  for (const { roomId } of roomsOf(convId)) chat.activeChats.delete(String(roomId));
}
