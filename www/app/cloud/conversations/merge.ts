import type { ItemCollection } from '../../../libs/ferrun-sdk.bundle/runtime/utils.ts';
import { LOG } from '../../core/log.ts';
import { roof } from '../../core/roof.ts';
import { cloudSdk } from '../sdk.ts';
import { TAG } from '../constants.ts';
import { itemsOf, readListed, type ConversationRecord } from './records.ts';
import { announceChanges, cached, enter, hasLeftSince, keep, remove, streams } from './tables.ts';

type AskForPage = (next: object) => Promise<ItemCollection<any>>;

/** Merges each page of a list as it comes. Gives the ids that it has listed. */
export async function mergePages(ofStreams: boolean, ask: AskForPage): Promise<Set<string>> {
  const listed = new Set<string>();
  const conversations: unknown[] = [];
  for (let next: object | undefined = {}; next;) {
    const askedAt = performance.now();
    const page = await ask(next);
    const items = itemsOf(page);
    const records = items.flatMap((item) => readListed(item) ?? []).filter(({ name }) => name !== 'General');
    for (const { conversationId } of records) listed.add(conversationId);
    conversations.push(...items.map((item) => item.conversation ?? item));
    if (records.filter((record) => merge(record, askedAt)).length > 0) announceChanges(ofStreams);
    next = items.length > 0 ? cloudSdk().Utils.getOdataNext(page) : undefined;
  }
  roof.WZ_CHAT_VIEW.handleConversationToDbInput(conversations);
  return listed;
}

/** Whether anything has changed. */
function merge(record: ConversationRecord, askedAt: number): boolean {
  const { conversationId: id } = record;
  if (hasLeftSince(id, askedAt)) return false;
  const known = cached(id);
  if (known && !known.updateConversation(record, askedAt)) return false;
  keep(known ?? enter(record));
  return true;
}

/** Drops the streams that a whole list lacks, but none of which there was news meanwhile. An empty list proves nothing. */
export function pruneStreams(listed: ReadonlySet<string>, askedAt: number): void {
  const gone = [...streams.values()].filter(({ id, heardAt }) => !listed.has(id) && heardAt < askedAt);
  if (listed.size === 0 || gone.length === 0) return;
  LOG.i(TAG, `Removing streams from cache that were not in response: ${gone.map(({ id }) => id).join(', ')}`);
  for (const { id } of gone) remove(id);
  announceChanges(true);
}
