import { timeOf, type Message } from '../records/message.ts';
import type { ItemSettings, ItemView } from './view.ts';

type Participants = ItemView['participants'];

export interface Standing extends ItemSettings {
  /** The item is read-only, or couldn't show its message. */
  hasNoMarks?: boolean;
}

const isUnsent = ({ wzCompChat_state: state }: Message) => state !== undefined && state !== 'sent';

export function isDelivered(message: Message, standing: Standing): boolean {
  const { noReadIndicators, isSearch, isSnapshot, hasNoMarks } = standing;
  return !(noReadIndicators || isSearch || isSnapshot || hasNoMarks || isUnsent(message));
}

/** Kept for one round of redraws: every own message of the list asks, and the members change in place. */
const readByAllUntil = new WeakMap<Participants, number>();

/** Whether every member has read it, the user and the sender too. */
export function isReadByAll({ createdOn }: Message, participants: Participants): boolean {
  if (!participants.length || Number.isNaN(Date.parse(createdOn))) return false;
  if (!readByAllUntil.has(participants)) {
    const times = participants.map(({ lastReadMessageDate }) => timeOf(lastReadMessageDate));
    readByAllUntil.set(participants, Math.min(...times));
    queueMicrotask(() => readByAllUntil.delete(participants));
  }
  return timeOf(createdOn) <= readByAllUntil.get(participants)!;
}

/** The other members, by whether they have read the message. */
export function audienceOf(message: Message, participants: Participants, ownId: string | null) {
  const readers = new Set(message.wzCompChat_readList);
  const others = participants
    .map(({ userId }) => userId)
    .filter((id) => id !== ownId && id !== message.createdBy);
  return { read: others.filter((id) => readers.has(id)), delivered: others.filter((id) => !readers.has(id)) };
}

/** Whose small avatars stand below the message: only the newest one has any. */
export function shownReaders(message: Message, standing: Standing): readonly string[] {
  const { noReadIndicators, isSearch, isSnapshot, selectMessagesMode } = standing;
  const isShown = !(noReadIndicators || isSearch || isSnapshot || selectMessagesMode);
  return (isShown && message.wzCompChat_lastMessageToCheckForRead && message.wzCompChat_readList) || [];
}

/** "sent" is said of the user's latest message only, and only until somebody has read it. */
export function shownState(message: Message, standing: Standing): Message['wzCompChat_state'] {
  if (isUnsent(message)) return message.wzCompChat_state;
  const { noReadIndicators, isSearch, isSnapshot, selectMessagesMode } = standing;
  const isRead = !noReadIndicators && Boolean(message.wzCompChat_readList?.length);
  const isSaid =
    message.wzCompChat_mostRecentSent && !(isRead || isSearch || isSnapshot || selectMessagesMode);
  return isSaid ? message.wzCompChat_state : undefined;
}

/** The service's two times of a new message may differ a little. */
export const isEdited = ({ createdOn, modifiedOn }: Message): boolean =>
  Math.abs(Date.parse(modifiedOn) - Date.parse(createdOn)) > 100;
