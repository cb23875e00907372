import type { ChatNews } from '../../chat/state.ts';
import type { CloudNews } from '../../cloud/state.ts';
import type { People } from '../../chat/participants.ts';
import type { Bare } from './index.ts';

/** Chat with the company's server and on the cloud. */
export interface ChatMessages {
  chatsmodel: ChatNews;
  ferrun: { ferrunFlag: true } & CloudNews;
  FerrunEnabledChanged: Bare;
  reloadChats: { ferrunFlag?: true };
  reloadFerrunStreams: Bare;
  newChatMessage: Bare;
  chatNotif: { action?: never } | { action: 'deleteChat'; id: number };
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
  loadedItem: Bare;
  removePage: Bare;
  /** The page of messages to its tabs, and back. */
  composeMessage: { viewName: string | undefined; ferrun: boolean | undefined };
  showComposeMessage: { viewName: string };
  /** A guest has been let into a channel: there is a tab for it now. */
  channelsAvailable: Bare;
  ChatComponentSubRefresh: Bare;
  onAddParticipantsClicked: { view?: string };
  showChatUpdateOnNetwork: Bare;
}
