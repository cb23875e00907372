import { timeOf } from '../../records/message.ts';
import { replace } from './messages.ts';
import { keysBelow, type ChatDbConversation, type Transaction } from './schema.ts';

export const find = (tx: Transaction, conversationId: string, accountId: string) =>
  tx.objectStore('conversations').get([accountId, conversationId]);

/** All cached conversations, those written longest ago first. */
async function all(tx: Transaction, accountId: string): Promise<ChatDbConversation[]> {
  const rows = await tx.objectStore('conversations').getAll(keysBelow(accountId));
  return rows.sort((a, b) => timeOf(a.indexDbLoadedOn) - timeOf(b.indexDbLoadedOn));
}

/** Removes a conversation from the cache. Its unsent messages stay. */
async function remove(tx: Transaction, conversationId: string, accountId: string): Promise<void> {
  await replace(tx, conversationId, accountId, []);
  await tx.objectStore('participants').delete(keysBelow(accountId, conversationId));
  await tx.objectStore('conversations').delete([accountId, conversationId]);
}

/** Writes the row, and gives the ids of the conversations that had to go for it. */
export async function put(
  tx: Transaction,
  row: ChatDbConversation,
  limit: number,
  spared?: string,
): Promise<string[]> {
  const ids = (await all(tx, row.accountId)).map(({ conversationId }) => conversationId);
  const surplus = ids.includes(row.conversationId) ? 0 : Math.max(0, ids.length + 1 - limit);
  const evicted = ids.filter((id) => id !== spared).slice(0, surplus);
  for (const conversationId of evicted) await remove(tx, conversationId, row.accountId);
  await tx.objectStore('conversations').put(row);
  return evicted;
}
