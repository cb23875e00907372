import { timeOf, type Message } from '../records/message.ts';
import type { ItemSettings, ItemView } from './view.ts';

type Participants = ItemView['participants'];

export interface Standing extends ItemSettings {
  /** Whether the item is read-only, or couldn't show its message. */
  hasNoMarks?: boolean;
}

const isUnsent = ({ wzCompChat_state: state }: Message) => state !== undefined && state !== 'sent';

export function isDelivered(message: Message, standing: Standing): boolean {
  const { noReadIndicators, isSearch, isSnapshot, hasNoMarks } = standing;
  return !(noReadIndicators || isSearch || isSnapshot || hasNoMarks || isUnsent(message));
}

/** Up to when everybody has read. Kept for one round of redraws only, as the members change in place. */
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

/** The readers whose small avatars stand below the message. Only the newest message has any. */
export function shownReaders(message: Message, standing: Standing): readonly string[] {
  const { noReadIndicators, isSearch, isSnapshot, selectMessagesMode } = standing;
  const isShown = !(noReadIndicators || isSearch || isSnapshot || selectMessagesMode);
  return (isShown && message.wzCompChat_lastMessageToCheckForRead && message.wzCompChat_readList) || [];
}

/** The state that shows at the message. "sent" only shows at the user's latest one, until somebody has read it. */
export function shownState(message: Message, standing: Standing): Message['wzCompChat_state'] {
  if (isUnsent(message)) return message.wzCompChat_state;
  const { noReadIndicators, isSearch, isSnapshot, selectMessagesMode } = standing;
  const isRead = !noReadIndicators && Boolean(message.wzCompChat_readList?.length);
  const isSaid =
    message.wzCompChat_mostRecentSent && !(isRead || isSearch || isSnapshot || selectMessagesMode);
  return isSaid ? message.wzCompChat_state : undefined;
}
