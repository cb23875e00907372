import { NOTIFICATIONS } from '../device/notices/index.ts';
import { send } from '../core/bus.ts';
import { nullFunc } from '../core/namespace.ts';
import { isAcceptingChats } from '../server/user/rights.ts';
import { DATASTORE } from '../store/datastore.ts';
import { constants } from './constants.ts';
import { nameOfLogin } from './participants.ts';
import type { ServerChatMessage } from './records.ts';
import { chat, postChange, stored } from './state.ts';
import { keepUnstored } from './unstored.ts';

const updateBadge = () => send('updateBadgeCount', { badgeName: 'FerrunChat' });

/** Tells the user of a message that somebody else wrote. */
export function announce({ _id, convId, from, message }: ServerChatMessage): void {
  if (isAcceptingChats()) NOTIFICATIONS.notifyChat(convId, nameOfLogin(from), String(message));
  chat.lastUnreadId = _id;
  if (convId === chat.activeConvId) void chat.readings.newRequest(_id).catch(nullFunc).then(updateBadge);
  send('newChatMessage');
}

/** Whether a message counts as unread. That somebody came or went is no news of its own. */
export function countsAsUnread({ _read, _messageType: type }: ServerChatMessage): boolean {
  return !_read && type !== constants.CHAT_JOINED && type !== constants.CHAT_LEFT;
}

export async function markChatsAsRead(messages: readonly ServerChatMessage[]): Promise<void> {
  const unread = messages.filter(({ _read }) => !_read);
  const changed = await storeAsRead(unread);
  for (const message of unread) message._read = true;
  keepUnstored();
  if (!changed.length) return;

  const convIds = new Set<number>();
  for (const message of changed) {
    const summary = chat.summaryCache.get(message.convId);
    chat.readings.resolveRequest(message._id, undefined);
    if (!summary || !countsAsUnread({ ...message, _read: false })) continue;
    summary.numUnread = Math.max(0, summary.numUnread - 1);
    summary.updateUnread(summary.numUnread > 0);
    convIds.add(message.convId);
  }
  tellRead([...convIds]);
}

/** Marks messages as read in the store, and returns those that were unread: all, if the store fails. */
async function storeAsRead(messages: readonly ServerChatMessage[]): Promise<readonly ServerChatMessage[]> {
  const kept = messages.filter(({ _id }) => !chat.unstored.has(_id));
  const changed = await stored(DATASTORE.markChatsAsRead(kept)).catch(() => kept);
  const others = messages.filter(({ _id }) => chat.unstored.has(_id));
  return [...(changed as ServerChatMessage[]), ...others];
}

/** The conversation's unread messages are gone. */
export function forgetUnread(convId: number): void {
  const summary = chat.summaryCache.get(convId);
  if (!summary?.updateUnread(false)) return;
  summary.numUnread = 0;
  tellRead([convId]);
}

function tellRead(convIds: readonly number[]): void {
  for (const convId of convIds) {
    NOTIFICATIONS.clearChat(convId, 'chat');
    send('chatNotifRead', { convId });
  }
  send('chatNotif');
  postChange({ type: constants.CHATS_READ_CHANGED, convIds });
}

/** Counts conversations, not messages. */
export function getUnreadChatCount(): number {
  return [...chat.summaryCache.values()].filter((summary) => summary.getUnread()).length;
}

export function setChatCount(count: number): void {
  chat.count = count;
  if (!chat.readings.inProgress(chat.lastUnreadId)) updateBadge();
}
