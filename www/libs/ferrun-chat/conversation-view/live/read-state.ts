import { isWhisperMessage } from '../../records/message-utils.ts';
import { isConfirmed, nothingRead, timeOf, type Message, type Participant } from '../../records/message.ts';

export interface Unread {
  first: Message;
  /** The number of unread messages, with "+" when older pages may hold more. */
  count: string;
}

export const isNothingRead = (date?: string): boolean => timeOf(date) === timeOf(nothingRead);

/** What is unread. Only the service's times are compared, so a message that it hasn't confirmed is never unread. */
export function unreadOf(
  messages: readonly Message[],
  lastRead: string | undefined,
  hasOlder: boolean,
): Unread | undefined {
  const confirmed = messages.filter(isConfirmed);
  const readUpTo = timeOf(lastRead);
  const firstAt = confirmed.findLastIndex(({ createdOn }) => timeOf(createdOn) <= readUpTo) + 1;
  const first = confirmed[firstAt];
  return first && { first, count: `${confirmed.length - firstAt}${!firstAt && hasOlder ? '+' : ''}` };
}

/** The last-read date that counts once the service has told its own. `cached` is the cache's when the load began. */
export function settledDate(
  service: string | undefined,
  shown?: string,
  cached?: string,
): string | undefined {
  if (!service) return cached ? nothingRead : shown;
  if (isNothingRead(service)) return nothingRead;
  const isNewer = timeOf(service) > timeOf(shown);
  const wasSetBack = timeOf(service) < timeOf(cached);
  return isNewer || wasSetBack ? service : shown;
}

/** Who has read a message, without its sender and the user. */
export function readersOf(message: Message, members: readonly Participant[], ownId: string | null): string[] {
  if (!isConfirmed(message)) return [];
  const time = timeOf(message.createdOn);
  return members
    .filter(({ lastReadMessageDate }) => lastReadMessageDate && timeOf(lastReadMessageDate) >= time)
    .map(({ userId }) => userId)
    .filter((userId) => userId !== message.createdBy && userId !== ownId)
    .sort();
}

/** The message that shows who has read; undefined while one is being sent. */
export function indicatorMessageOf(messages: readonly Message[]): Message | undefined {
  if (messages.some((message) => message.wzCompChat_state === 'sending')) return undefined;
  return messages.findLast((message) => isConfirmed(message) && !isWhisperMessage(message));
}
