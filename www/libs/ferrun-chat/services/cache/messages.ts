import { isConfirmed, isCopyOf, oldestFirst, timeOf, type Message } from '../../records/message.ts';
import { convertMessageToDb, isUnsent, type ChatDbMessage, type Transaction } from './schema.ts';

/** How many of the service's messages are kept for a conversation. Unsent ones don't count, and are always kept. */
const messageLimit = 40;

const keyOf = ({ accountId, messageId }: ChatDbMessage) => [accountId, messageId];

/** Oldest first. */
export async function rowsOf(
  tx: Transaction,
  conversationId: string,
  accountId: string,
): Promise<ChatDbMessage[]> {
  const rows = await tx.objectStore('messages').index('conversationId').getAll(conversationId);
  return rows.filter((row) => row.accountId === accountId).sort(oldestFirst);
}

/** Removes the unsent rows that these messages confirm. */
export async function confirm(tx: Transaction, messages: readonly Message[]): Promise<void> {
  if (!messages.some(({ tag }) => tag)) return;
  const table = tx.objectStore('messages');
  const unsent = await table.index('state').getAll();
  const confirmed = unsent.filter((row) => messages.some((message) => isCopyOf(row, message)));
  await Promise.all(confirmed.map((row) => table.delete(keyOf(row))));
}

/** Replaces the conversation's rows by the newest of these messages. Unsent ones stay. */
export async function replace(
  tx: Transaction,
  conversationId: string,
  accountId: string,
  messages: readonly Message[],
) {
  const table = tx.objectStore('messages');
  const newest = messages.filter(isConfirmed).sort(oldestFirst).slice(-messageLimit);
  const old = (await rowsOf(tx, conversationId, accountId)).filter((row) => !isUnsent(row));
  await confirm(tx, messages.filter(isConfirmed));
  await Promise.all([
    ...old.map((row) => table.delete(keyOf(row))),
    ...newest.map((message) => table.put({ ...convertMessageToDb(message), accountId })),
  ]);
}

/** Stores a new or changed message, unless the cache has a newer copy, or only newer messages. */
export async function add(tx: Transaction, message: Message): Promise<void> {
  const table = tx.objectStore('messages');
  const row = convertMessageToDb(message);
  const known = await table.get(keyOf(row));
  if (known) {
    if (timeOf(row.modifiedOn) >= timeOf(known.modifiedOn)) await table.put({ ...known, ...row });
    return;
  }
  const rows = (await rowsOf(tx, row.conversationId, row.accountId)).filter((each) => !isUnsent(each));
  if (rows[0] && oldestFirst(row, rows[0]) < 0) return;
  const surplus = rows.slice(0, Math.max(0, rows.length + 1 - messageLimit));
  await Promise.all([table.put(row), ...surplus.map((each) => table.delete(keyOf(each)))]);
}
