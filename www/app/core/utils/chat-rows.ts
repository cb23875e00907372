/** Stored chats keep their participants' logins as one text. */
export function participantsForDb(participants?: readonly string[] | null): string {
  return participants?.join(',') ?? '';
}

export function participantsFromDb(text?: string | null): string[] {
  return (text ?? '').split(',');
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
    latestRoomId: Math.max(0, ...rooms),
  };
}

function roomIdsIn(text: string): number[] {
  try {
    const ids: unknown = JSON.parse(text);
    return Array.isArray(ids) ? ids : [];
  } catch {
    return [];
  }
}

interface ChatElement {
  lastChatMessage?: { date?: Date | string | number | null } | null;
  lastChatActivity?: number;
}

/** Newest first. */
export function compareChatElements(a: ChatElement, b: ChatElement): number {
  return lastActivityOf(b) - lastActivityOf(a);
}

function lastActivityOf({ lastChatMessage, lastChatActivity }: ChatElement): number {
  return lastChatMessage?.date ? new Date(lastChatMessage.date).getTime() : (lastChatActivity ?? 0);
}
