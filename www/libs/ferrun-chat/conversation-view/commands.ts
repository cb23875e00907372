import { asMessage, type Conversation, type UserConversation } from '../records/message.ts';
import type { CommandName } from './contract.ts';
import { reloadConversation } from './list/load.ts';
import { findMessage, goToMessage } from './list/search-and-jump.ts';
import { handleMessageNotificationInput } from './live/incoming.ts';
import { clearUnreadMessages } from './live/reading.ts';
import { resubscribeChatSubscriptions } from './live/resync.ts';
import { sendText } from './sending/send.ts';
import type { View } from './state.ts';

function cacheOne({ services }: View, conversation?: Conversation): void {
  if (conversation) void services.listSync.addConversationToDatabase(conversation);
}

function cacheAll({ services }: View, list?: Conversation[]): void {
  if (list) void services.listSync.handleConversationListDb(list);
}

/** What an assignment to each of the element's commands does. The values are the host's. */
export const commands: Record<CommandName, (view: View, value: any) => unknown> = {
  goToMessageInput: (view, messageId) =>
    goToMessage(view, { messageId: String(messageId), forceSearch: true }),
  findMessageInput: (view, messageId) => findMessage(view, String(messageId)),
  sendTextInput: (view, text) => sendText(view, String(text)),
  setTextInput: ({ composer }, text) => composer.append(String(text)),
  getTextInput: (view) => view.emit('onGetText', view.composer.text),
  setCaretInput: ({ composer }, atStart) => composer.focus(atStart ? 'start' : 'end'),
  clearUnreadMessagesInput: clearUnreadMessages,
  focusTextAreaInput: ({ composer }) => composer.focus(),
  resubscribeChatSubscriptionsInput: (view) => resubscribeChatSubscriptions(view, { anew: true }),
  scrollToBottomInput: ({ scrolling }) => scrolling.scrollToBottom(),
  handleDbConversationInput: cacheOne,
  handleDbUserConversationInput: (view, own?: UserConversation) => cacheOne(view, own?.conversation),
  handleDbConversationListInput: cacheAll,
  handleDbUserConversationListInput: (view, list?: UserConversation[]) =>
    cacheAll(
      view,
      list?.flatMap(({ conversation }) => conversation ?? []),
    ),
  reloadConversationInput: reloadConversation,
  handleMessageNotificationPayload: (view, payload) =>
    handleMessageNotificationInput(view, asMessage(payload)),
};
