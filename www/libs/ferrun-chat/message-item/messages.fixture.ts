import type { Message } from '../records/message.ts';

export const sentOn = '2026-03-02T10:00:00.000Z';

/** A message of Bob's. A body that is no text is written as JSON. */
export const messageOf = (contentType: string, body: unknown, more: Partial<Message> = {}): Message => ({
  messageId: 'm1',
  conversationId: 'c1',
  accountId: 'a1',
  contentType,
  body: typeof body === 'string' ? body : JSON.stringify(body),
  createdBy: 'bob',
  createdOn: sentOn,
  modifiedBy: 'bob',
  modifiedOn: sentOn,
  ...more,
});
