import type { Participant } from '../../records/message.ts';
import type { ChatDbUser, Transaction } from './schema.ts';

export type UserValues = Omit<ChatDbUser, 'indexDbLoadedOn' | 'isLoggedIn'>;

export const loggedInUser = (tx: Transaction) => tx.objectStore('users').index('isLoggedIn').get('true');

export async function putUser(tx: Transaction, user: UserValues, isLoggedIn: boolean): Promise<void> {
  const table = tx.objectStore('users');
  const before = isLoggedIn && (await loggedInUser(tx));
  if (before) await table.put({ ...before, isLoggedIn: 'false' });
  await table.put({
    ...user,
    indexDbLoadedOn: new Date().toISOString(),
    ...(isLoggedIn && { isLoggedIn: 'true' }),
  });
}

export function putParticipant(tx: Transaction, member: Participant): Promise<unknown> {
  const { accountId, conversationId, userId: principalId, lastReadMessageDate, participantType } = member;
  return tx
    .objectStore('participants')
    .put({ accountId, conversationId, principalId, lastReadMessageDate, participantType });
}
