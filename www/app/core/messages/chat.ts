import type { ChatNews } from '../../chat/state.ts';
import type { CloudNews } from '../../cloud/state.ts';
import type { People } from '../../chat/participants.ts';
import type { Messaging } from '../../views/main/chat-kinds.ts';
import type { Bare } from './index.ts';

/** Chat with the company's server and on the cloud. */
export interface ChatMessages {
  chatsmodel: ChatNews;
  ferrun: { ferrunFlag: true } & CloudNews;
  /** Chat was moved to the cloud, or away from it. */
  FerrunEnabledChanged: Bare;
  reloadChats: { ferrunFlag?: true };
  reloadFerrunStreams: Bare;
  newChatMessage: Bare;
  /** Unread chats have to be counted again, or a chat was deleted. */
  chatNotif: { action?: never } | { action: 'deleteChat'; id: number };
  /** The home page can remove its row of this chat. */
  chatNotifRead: { convId: unknown };
  /** The notice of a message was tapped. */
  handleChatNotificationClick: {
    convId: string | number | null;
    participants?: People | null;
    isFerrun?: boolean;
    isStream?: boolean;
    fromPush?: boolean;
    payload?: { content?: unknown } | undefined;
  };
  /** A conversation was opened, and may have taken the focus from the search. */
  loadedItem: Bare;
  /** After a search, there is nothing to show beside the list. */
  removePage: Bare;
  /** Between the page of messages and its tabs. */
  composeMessage: { viewName: string | undefined; ferrun: boolean | undefined };
  showComposeMessage: { viewName: string };
  /** The user has another kind of messages: team channels start late, and some have no chat before the first text. */
  messagingAvailable: { views: Messaging };
  /** After an outage, the open conversation has to subscribe again. */
  ChatComponentSubRefresh: Bare;
  onAddParticipantsClicked: { view?: string };
  showChatUpdateOnNetwork: Bare;
}
