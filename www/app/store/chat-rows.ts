import { fromJson } from '../core/utils/records.ts';

/** The participants' logins as one text, as stored chats have them. */
export function participantsForDb(participants?: readonly string[] | null): string {
  return participants?.join(',') ?? '';
}

export function participantsFromDb(text?: string | null): string[] {
  return (text ?? '').split(',');
}

/** The server's id of a room, unchanged. */
export type RoomId = string | number;

/** The id of the newest room; 0 without any. */
export function greatestRoomId(ids: readonly RoomId[]): RoomId {
  const isGreater = (a: RoomId, b: RoomId) => (typeof a === typeof b ? a > b : `${a}` > `${b}`);
  return ids.reduce((greatest, id) => (isGreater(id, greatest) ? id : greatest), ids[0] ?? 0);
}

/** A chat as the local store keeps it; `roomIds` is a list as JSON text. */
export interface ConversationRow {
  id: number;
  participants: string;
  corrId: string;
  roomIds: string;
}

export function conversationFromDbRow({ id, participants, corrId, roomIds }: ConversationRow) {
  const rooms = roomIdsIn(roomIds);
  return {
    id,
    participants: participantsFromDb(participants),
    corrId,
    roomIds: rooms,
    latestRoomId: greatestRoomId(rooms),
  };
}

function roomIdsIn(text: string): RoomId[] {
  const ids = fromJson(text);
  return Array.isArray(ids) ? ids : [];
}

interface ChatElement {
  lastChatMessage?: { date?: Date | string | number | null } | null;
  lastChatActivity?: number;
}

/** Sorts the newest first. */
export function compareChatElements(a: ChatElement, b: ChatElement): number {
  return lastActivityOf(b) - lastActivityOf(a);
}

function lastActivityOf({ lastChatMessage, lastChatActivity }: ChatElement): number {
  return lastChatMessage?.date ? new Date(lastChatMessage.date).getTime() : (lastChatActivity ?? 0);
}
