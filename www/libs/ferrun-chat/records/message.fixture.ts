import type { Message } from './message.ts';

export const start = Date.UTC(2024, 0, 5, 12);

/** A message of Bob, so many milliseconds after `start`. */
export function message(messageId: string, time = 0, more: Partial<Message> = {}): Message {
  const createdOn = new Date(start + time).toISOString();
  return {
    messageId,
    conversationId: 'c',
    accountId: 'a',
    body: messageId,
    contentType: 'text/plain',
    createdBy: 'bob',
    createdOn,
    modifiedBy: 'bob',
    modifiedOn: createdOn,
    ...more,
  };
}

export const ids = (messages: readonly { messageId: string }[] = []): string =>
  messages.map(({ messageId }) => messageId).join(' ');
