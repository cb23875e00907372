import { isUnsent, openDatabase } from '../../libs/ferrun-chat/services/cache/schema.ts';
import { nullFunc } from '../core/namespace.ts';
import { dropUnsent } from '../server/leaving.ts';
import { currentOwner, isAnotherOwner, isSameServer, type Owner } from '../server/settings/owner.ts';
import { keepCorpContactsTable } from '../server/settings/stored/previous-session.ts';
import type { StoreName } from './datastore.ts';

/**
 * The stores that may be emptied: all, or all but the directory where it is to be kept. Phones keep it while the
 * server stays the same.
 */
export function clearable(names: readonly StoreName[], sameServer = true): StoreName[] {
  const kept = sameServer && keepCorpContactsTable();
  return names.filter((name) => !kept || name !== 'corp_contacts');
}

/** The stores that a start has to empty: because it was asked to, or because they hold another user's data. */
export function storesToClear(
  names: readonly StoreName[],
  before: Owner | undefined,
  clean: boolean,
): StoreName[] {
  const now = currentOwner();
  // A damaged record counts as another user's.
  const another = before && now && (typeof before.user !== 'string' || isAnotherOwner(before, now));
  return clean || another ? clearable(names, !another || isSameServer(before.server, now.server)) : [];
}

/** How many messages in the chat library's database were never sent. Works without the app being up. */
export async function countUnsent(): Promise<number> {
  const database = await openDatabase(nullFunc);
  const rows = await database.getAllFromIndex('messages', 'state').finally(() => database.close());
  return rows.filter(isUnsent).length;
}

/** Deletes the chat library's own database, and with it the only copy of unsent messages. They go with their user. */
export function deleteChatDatabase(): void {
  dropUnsent();
  globalThis.indexedDB?.deleteDatabase('WZComponentChatDatabase');
}
