import { filterText } from '../../helpers/texts.ts';
import { log } from '../../services/log.ts';
import { activateSelectMessagesMode } from '../selection.ts';
import type { View } from '../state.ts';
import { showCached, startPaging } from './load.ts';
import { findShown } from './messages.ts';
import { cursorFor, endSnapshotAtNewest, fetchFirstPage, fetchMore, fetchPage, fetchOn } from './page.ts';
import type { ListMode, Paging } from './paging.ts';

/** How many older pages are searched for a message. One that lies further back is shown in a snapshot. */
const mostPagesBack = 2;

function enter(view: View, mode: ListMode): Paging {
  view.contentLoading = true;
  return startPaging(view, mode);
}

export async function headerSearch(view: View, text: string): Promise<void> {
  await (text.trim() ? searchChat(view, text.trim()) : goToLatest(view));
}

async function searchChat(view: View, text: string): Promise<void> {
  if (!view.id) return;
  activateSelectMessagesMode(view, false);
  const paging = enter(view, 'search');
  view.emit('onConversationLoadStart', { conversationId: view.id, loadType: 'Search' });
  await fetchFirstPage(view, paging, { $Search: encodeURIComponent(text) });
}

/** Leaves a search or a snapshot. */
export async function goToLatest(view: View): Promise<void> {
  if (view.paging.mode === 'plain') return;
  log.info('chat.component.goToLatest()');
  const paging = enter(view, 'plain');
  view.emit('onGoToLatest', undefined);
  await paging.during(showCached(view, paging));
  await fetchFirstPage(view, paging);
}

interface Jump {
  messageId: string;
  /** Rebuilds the list around the message without looking for it first. */
  forceSearch?: boolean;
  /** What the user reads when there is no such message. */
  errorMessage?: string | undefined;
}

export async function goToMessage(view: View, { messageId, forceSearch, errorMessage }: Jump): Promise<void> {
  if (view.services.hub.recentDeletedMessages.has(messageId)) reportNotFound(view, messageId, errorMessage);
  else if (forceSearch && !view.isOffline) await loadMessageSnapshot(view, messageId, errorMessage);
  else await findMessage(view, messageId, errorMessage);
}

export async function findMessage(view: View, messageId: string, errorMessage?: string): Promise<void> {
  const { paging } = view;
  for (let pages = 0; ; pages++) {
    if (!findShown(view, messageId)) await paging.idle();
    if (paging.signal.aborted) return;
    if (findShown(view, messageId)) return showMessage(view, messageId);
    if (view.isOffline) return;
    const hasMore = pages < mostPagesBack && paging.mode !== 'search' && (await fetchMore(view, 'older'));
    if (paging.signal.aborted) return;
    if (!hasMore) return loadMessageSnapshot(view, messageId, errorMessage);
  }
}

/** Rebuilds the list around one message, with a page on either side. */
export async function loadMessageSnapshot(
  view: View,
  messageId: string,
  errorMessage?: string,
): Promise<void> {
  const { id: conversationId } = view;
  if (!conversationId) return;
  log.info('chat.component.loadMessageSnapshot()', conversationId, messageId);
  const paging = enter(view, 'snapshot');
  view.emit('onConversationLoadStart', { conversationId, loadType: 'Snapshot' });
  const only = cursorFor(view, { $Top: 1, $Filter: `messageId eq ${filterText(messageId)}` });
  const [found] = (await fetchPage(view, paging, only)) ?? [];
  if (paging.signal.aborted) return;
  if (!found || !view.messages.length) {
    void goToLatest(view);
    return reportNotFound(view, messageId, errorMessage);
  }

  const time = filterText(found.createdOn);
  // The other parts of a long text have the same time.
  paging.older = cursorFor(view, { $Filter: `createdOn le ${time}`, $Orderby: 'createdOn desc' });
  paging.newer = cursorFor(view, { $Filter: `createdOn gt ${time}`, $Orderby: 'createdOn asc' });
  await Promise.all([fetchPage(view, paging, paging.older), fetchPage(view, paging, paging.newer)]);
  if (paging.signal.aborted) return;
  endSnapshotAtNewest(view, paging);
  view.loading = view.contentLoading = view.syncing = paging.firstLoad = false;
  await showMessage(view, messageId);
  if (paging.signal.aborted) return;
  view.emit('onConversationLoadEnd', { conversationId });
  fetchOn(view, paging);
}

async function showMessage(view: View, messageId: string): Promise<void> {
  view.draw();
  const item = view.scrolling.elementOf(messageId);
  await item?.closest('chat-item')?.updateComplete;
  if (!view.scrolling.scrollToMessage(messageId)) return;
  // Highlights the message for a moment.
  const backgroundColor = 'color-mix(in srgb, var(--primary) 20%, transparent)';
  const tinted = [0, 0.4].map((offset) => ({ backgroundColor, offset }));
  item?.animate(tinted, 2000);
}

function reportNotFound(view: View, messageId: string, errorMessage?: string): void {
  const logMessage = 'chat.component.loadMessageSnapshot(): Message not found';
  view.messageError({ exceptionLogEvent: { logMessage, logParameters: [messageId] }, errorMessage });
}
