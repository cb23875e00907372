import type { ChatNews } from '../../chat/state.ts';
import type { CloudNews } from '../../cloud/state.ts';
import type { People } from '../../chat/participants.ts';
import type { Bare } from './index.ts';

/** Chat with the company's server and on the cloud. */
export interface ChatMessages {
  chatsmodel: ChatNews;
  ferrun: { ferrunFlag: true } & CloudNews;
  /** Chat has moved to the cloud, or away from it. */
  FerrunEnabledChanged: Bare;
  reloadChats: { ferrunFlag?: true };
  reloadFerrunStreams: Bare;
  newChatMessage: Bare;
  /** The unread chats are to be counted again, or one is gone. */
  chatNotif: { action?: never } | { action: 'deleteChat'; id: number };
  /** The home page’s row of it can go. */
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
  /** A conversation has opened, and may have taken the focus from the search. */
  loadedItem: Bare;
  /** A search has left nothing to show beside the list. */
  removePage: Bare;
  /** The page of messages to its tabs, and back. */
  composeMessage: { viewName: string | undefined; ferrun: boolean | undefined };
  showComposeMessage: { viewName: string };
  /** A guest has been let into a channel: there is a tab for it now. */
  channelsAvailable: Bare;
  /** After an outage, the open conversation subscribes anew. */
  ChatComponentSubRefresh: Bare;
  onAddParticipantsClicked: { view?: string };
  showChatUpdateOnNetwork: Bare;
}
