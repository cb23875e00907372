import { focusedField } from '../../helpers/focused-field.ts';
import { isConfirmed, timeOf, type Participant } from '../../records/message.ts';
import { log } from '../../services/log.ts';
import { moveMark, newestOf } from '../list/messages.ts';
import type { View } from '../state.ts';
import { isNothingRead, settledDate, unreadOf } from './read-state.ts';

export const hasFocus = ({ chatFocused, config }: View): boolean =>
  chatFocused || Boolean(config?.useDocumentFocusForUnread && document.hasFocus());

export const clearFirstUnread = (view: View): void => moveMark(view, 'wzCompChat_firstUnread', undefined);

function setAndStoreLastReadMessageDate(view: View, date: string): void {
  const { cache, session } = view.services;
  view.lastReadMessageDate = date;
  cache
    .updateConversationLastReadMessageDate(session.accountId, view.id, date)
    .catch(
      log.failure(
        'chat.component.setAndStoreLastReadMessageDate(): Error adding last read message date to db',
      ),
    );
}

/** Counts anew. The divider moves to the first unread message, and stays there once that is read. */
export function updateHasUnreadMessage(view: View): void {
  const { messages, paging, lastReadMessageDate: date } = view;
  view.redraw();
  view.unread = undefined;
  if (paging.mode === 'search' || (!date && view.lastRead === 'unknown')) return;
  // Who has answered has read, unless they have marked the conversation unread since.
  const own = messages.findLast(
    (message) => isConfirmed(message) && message.createdBy === view.services.session.userId,
  );
  const hasAnswered = own && !isNothingRead(date) && timeOf(own.createdOn) > timeOf(date);
  // The service may be further than the cache knows: telling it this date would set it back.
  if (hasAnswered && view.lastRead !== 'unknown') return markRead(view, own);

  view.unread = unreadOf(messages, hasAnswered ? own.createdOn : date, Boolean(paging.older?.next));
  if (view.unread) moveMark(view, 'wzCompChat_firstUnread', view.unread.first);
}

/** Moves the last-read date on to a message, and tells the service and the host. */
export function markRead(view: View, message = newestOf(view)): void {
  const { id: conversationId, services } = view;
  if (message?.conversationId !== conversationId || !isConfirmed(message)) return;
  if (message.createdBy === services.session.userId) clearFirstUnread(view);
  if (timeOf(message.createdOn) > timeOf(view.lastReadMessageDate)) {
    setAndStoreLastReadMessageDate(view, message.createdOn);
    view.lastRead = 'marked';
    void services.conversations.updateLastRead(conversationId, message.createdOn);
    view.emit('onUnreadUpdated', { conversationId, lastReadMessageDate: message.createdOn });
  }
  updateHasUnreadMessage(view);
}

/** The user has read on in another window or on another device. */
export function readElsewhere(view: View, date: string | undefined): void {
  if (!date || view.lastRead === 'unknown' || timeOf(date) <= timeOf(view.lastReadMessageDate)) return;
  setAndStoreLastReadMessageDate(view, date);
  updateHasUnreadMessage(view);
}

export function clearUnreadMessages(view: View): void {
  if (view.paging.mode === 'search') return;
  markRead(view);
  clearFirstUnread(view);
}

/** Whether what is new is before the user's eyes. A hidden element shows nothing. */
export function isNewsInView({ scrolling, unread, paging }: View): boolean {
  if (!scrolling.isVisible || document.hidden || paging.mode === 'search') return false;
  return scrolling.isNearBottom() || Boolean(unread && scrolling.isInView(unread.first.messageId));
}

export function markReadIfSeen(view: View): void {
  if (view.unread && isNewsInView(view)) markRead(view);
}

/** Takes the user's own entry among the members; none when they failed to load. */
export function takeServiceDate(view: View, own: Participant | undefined): void {
  const { lastReadMessageDate: shown, dbLastReadMessageDate: cached } = view;
  const isAhead = view.lastRead === 'marked' && timeOf(shown) > timeOf(own?.lastReadMessageDate);
  const date = own && !isAhead ? settledDate(own.lastReadMessageDate, shown, cached) : shown;
  if (date && timeOf(date) !== timeOf(shown)) {
    clearFirstUnread(view);
    setAndStoreLastReadMessageDate(view, date);
    // What the user read in the cache lay behind what they had read elsewhere, and has set the service back.
    if (view.lastRead === 'marked') void view.services.conversations.updateLastRead(view.id, date);
  }
  if (own) view.lastRead = 'known';
  if (own?.lastReadMessageDate)
    view.emit('onUnreadUpdated', { conversationId: view.id, lastReadMessageDate: date });
  settleReading(view);
}

/** After each page, and once the members are there. */
export function settleReading(view: View): void {
  updateHasUnreadMessage(view);
  if (
    view.paging.firstLoad ||
    view.paging.mode !== 'plain' ||
    view.lastRead === 'unknown' ||
    view.focusedOnLoad
  )
    return;
  view.focusedOnLoad = true;
  if (hasFocus(view)) markReadIfSeen(view);
  if (view.config?.focusOnLoad && !focusedField()) view.composer.focus();
}
